import type { Texts } from './languages'

export const payment = {} as const satisfies Texts
