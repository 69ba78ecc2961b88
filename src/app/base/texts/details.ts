import type { Texts } from './languages'

export const details = {} as const satisfies Texts
