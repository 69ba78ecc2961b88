import type { Texts } from './languages'

export const management = {} as const satisfies Texts
