import ETHW from './ethw.svg'

export const icons = { ETHW }
