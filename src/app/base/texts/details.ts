import type { Texts } from './languages'

/** Details of transactions. */
export const details = {
  txDetailPage_Internal: {
    internalTx: ['Paid by a contract', '合约内部转账', '合約內部轉帳', 'コントラクトからの送金'],
  },
} as const satisfies Texts
