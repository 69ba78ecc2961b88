import type { Texts } from './languages'

export const devices = {} as const satisfies Texts
