import type { Texts } from './languages'

export const exchange = {
  T2TExchange: {
    exchangeOut: ['Exchange payment', '兑换付款', '兌換付款', '交換の支払い'],
    exchangeIn: ['Exchange payout', '兑换到账', '兌換到帳', '交換の受け取り'],
    lockAddress: ['exchange', '兑换地址', '兌換地址', '交換所'],
  },
} as const satisfies Texts
