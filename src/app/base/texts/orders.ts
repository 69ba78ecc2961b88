import type { Texts } from './languages'

export const orders = {} as const satisfies Texts
