import ETF from './etf.svg'

export const icons = { ETF }
