import MATIC from './matic.svg'

export const icons = { MATIC }
