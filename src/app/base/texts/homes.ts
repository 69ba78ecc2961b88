import type { Texts } from './languages'

export const homes = {} as const satisfies Texts
