import TAV from './tav.svg'

export const icons = { TAV }
