import type { Texts } from './languages'

/** Contract multisig accounts and their orders. */
export const multisig = {
  MultisigEToken: {
    createPageTitle: ['New shared account', '创建多签账户', '建立多簽帳戶', 'マルチシグアカウントを作成'],
    unfinishedTxOrder: ['To be signed', '待签名', '待簽名', '署名待ち'],
    continueUnfinishedTxOrder: ['Go on collecting signatures', '继续收集签名', '繼續收集簽名', '署名の収集を続ける'],
    noTxOrder: ['Nothing to sign', '暂无待签名的交易', '沒有待簽名的交易', '署名待ちの取引はありません'],
    tag: ['Note', '备注', '備註', 'メモ'],
  },
} as const satisfies Texts
