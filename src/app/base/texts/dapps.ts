import type { Texts } from './languages'

/** DApps, DeFi sites and their messages. */
export const dapps = {
  PushMessagePage: {
    message: ['Message', '消息', '訊息', 'メッセージ'],
  },
} as const satisfies Texts
