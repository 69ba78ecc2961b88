import type { Texts } from './languages'

export const wallets = {} as const satisfies Texts
