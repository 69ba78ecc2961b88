import type { Texts } from './languages'

/** Stable tokens and their administration. */
export const stableToken = {
  stableTokenInfoPage: {
    frozenStateFrozenIn: ['Receiving is blocked', '已冻结转入', '已凍結轉入', '受け取りが凍結されています'],
    aimAddressState: ['State of the receiver', '收款地址状态', '收款地址狀態', '送金先の状態'],
    contractIsPaused: ['The token is paused', '代币已暂停', '代幣已暫停', 'トークンは停止中です'],
    canNotDoThisWhenPaused: [
      'Its issuer has stopped all transfers for now.',
      '发行方已暂停所有转账。',
      '發行方已暫停所有轉帳。',
      '発行者がすべての送金を一時停止しています。',
    ],
    frozenStateFrozenOut: ['Sending is blocked', '已冻结转出', '已凍結轉出', '送金が凍結されています'],
    currentUserState: ['State of your address', '您的地址状态', '您的地址狀態', 'アドレスの状態'],
    canNotDoThis: [
      'so this is not possible now',
      '因此暂时无法进行此操作',
      '因此暫時無法進行此操作',
      'そのため、この操作はできません',
    ],
  },
} as const satisfies Texts
