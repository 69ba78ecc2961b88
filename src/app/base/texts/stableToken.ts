import type { Texts } from './languages'

/** Stable tokens and their administration. */
export const stableToken = {
  stableTokenInfoPage: {
    // Actions of version 1, and their stages
    proxySetImplement: ['Set the implementation', '设置实现合约', '設定實作合約', '実装コントラクトの設定'],
    storeSetImplement: [
      'Set the store’s implementation',
      '设置存储层的实现合约',
      '設定儲存層的實作合約',
      'ストアの実装コントラクトの設定',
    ],
    printToken: ['Print tokens', '增发代币', '增發代幣', 'トークンの発行'],
    burnToken: ['Burn tokens', '销毁代币', '銷毀代幣', 'トークンの焼却'],
    sweepAccount: ['Sweep an account', '归集账户', '歸集帳戶', 'アカウントの回収'],
    changeAdmin: ['Change the admin', '更换管理员', '更換管理員', '管理者の変更'],
    stageInit: ['Not yet requested', '尚未申请', '尚未申請', '未申請'],
    stageSendApplicationTx: ['Request sent', '申请已发送', '申請已送出', '申請を送信済み'],
    stageApplicationTxConfirmed: ['Ready to confirm', '等待确认', '等待確認', '確定待ち'],
    stageSendConfirmTx: ['Confirmation sent', '确认已发送', '確認已送出', '確定を送信済み'],
    stageConfirmTxConfirmed: ['Done', '已完成', '已完成', '完了'],
    stageApplicationTxRunFail: ['The request failed', '申请失败', '申請失敗', '申請に失敗しました'],
    stageConfirmTxRunFail: ['The confirmation failed', '确认失败', '確認失敗', '確定に失敗しました'],

    // Paused tokens and frozen addresses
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
