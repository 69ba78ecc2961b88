import type { Texts } from './languages'

export const exchange = {} as const satisfies Texts
