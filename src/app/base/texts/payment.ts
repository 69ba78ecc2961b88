import type { Texts } from './languages'

export const payment = {
  sendTxPage: {
    err: ['Error', '错误', '錯誤', 'エラー'],
    noMoreInfo: [
      'The transaction is incomplete. Please create it again.',
      '交易信息不完整，请重新创建。',
      '交易資訊不完整，請重新建立。',
      '取引の情報が足りません。もう一度作成してください。',
    ],
    sendFail: [
      'The transaction could not be sent.',
      '交易发送失败。',
      '交易發送失敗。',
      '取引を送信できませんでした。',
    ],
    verifyFail: ['The check failed', '验证失败', '驗證失敗', '確認に失敗しました'],
    cannotGetNonce: [
      'The number of past transactions could not be read.',
      '无法获取交易序号。',
      '無法取得交易序號。',
      '取引番号を取得できませんでした。',
    ],
    noNetworkConfig: [
      'No server is set for this network.',
      '未设置该网络的服务器。',
      '未設定該網路的伺服器。',
      'このネットワークのサーバーが設定されていません。',
    ],
    sendFail_MempoolConflict: [
      'Another transaction already spends these coins. Please refresh and create the payment again.',
      '另一笔交易已使用了这些余额，请刷新后重新创建付款。',
      '另一筆交易已使用了這些餘額，請重新整理後再建立付款。',
      '別の取引がすでにこの残高を使用しています。更新してから、もう一度支払いを作成してください。',
    ],
  },
  paymentBTCPage: {
    ValidBalanceInsufficient: [
      'Part of your balance still waits for confirmation. Please try again in a few minutes.',
      '部分余额尚待确认，请几分钟后再试。',
      '部分餘額尚待確認，請幾分鐘後再試。',
      '残高の一部が承認待ちです。数分後にもう一度お試しください。',
    ],
  },
  paymentETHPage: { notEnoughBalance: ['Not enough balance', '余额不足', '餘額不足', '残高が足りません'] },
  stableTokenInfoPage: {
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
