import type { Texts } from './languages'

export const orders = {
  QRPaymentPage: {
    updatingOrder: ['Reading the order', '正在读取订单', '正在讀取訂單', '注文を読み込み中'],
    notEnoughBalance: ['Not enough balance', '余额不足', '餘額不足', '残高が足りません'],
    notEnoughBalanceMsg: [
      'This account cannot pay the fee of the order.',
      '该账户余额不足以支付此订单的手续费。',
      '此帳戶餘額不足以支付此訂單的手續費。',
      'このアカウントでは注文の手数料を支払えません。',
    ],
    singFail: ['The order cannot be signed', '无法签名该订单', '無法簽名此訂單', '注文に署名できません'],
    orderStatus_orderTxRunFail: ['Payment failed', '支付失败', '支付失敗', '支払い失敗'],
    orderStatus_invalidTxHash: ['Payment not found', '未找到支付交易', '未找到支付交易', '支払いが見つかりません'],
    orderStatus_haveNoOrderHash: ['Order not found', '订单不存在', '訂單不存在', '注文が見つかりません'],
    orderStatus_orderTimeOut: ['Order expired', '订单已过期', '訂單已過期', '注文の有効期限切れ'],
    orderStatus_noSig: ['Not signed', '未签名', '未簽名', '未署名'],
    orderStatus_hadSig: ['Signed', '已签名', '已簽名', '署名済み'],
    orderStatus_hadTx: ['Payment sent', '支付已提交', '支付已提交', '支払い送信済み'],
    orderStatus_orderTxConfirmed: ['Payment confirmed', '支付已确认', '支付已確認', '支払い確認済み'],
    orderStatus_orderTxRunSuccess: ['Payment completed', '支付成功', '支付成功', '支払い完了'],
  },
  PaymentOrder: {
    noAvailableWalletForPayment: [
      'No wallet here can pay this order',
      '本机没有可支付此订单的钱包',
      '本機沒有可支付此訂單的錢包',
      'この注文を支払えるウォレットがありません',
    ],
    switchWalletForPay: ['Switch wallets?', '切换钱包？', '切換錢包？', 'ウォレットを切り替えますか？'],
    switchWalletForPayMsg: [
      'The order is for another wallet. ',
      '该订单属于另一个钱包。',
      '此訂單屬於另一個錢包。',
      'この注文は別のウォレット宛てです。',
    ],
    switchWallet: ['Switch', '切换', '切換', '切り替える'],
    cancelPayment: ['Cancel', '取消', '取消', 'キャンセル'],
  },
} as const satisfies Texts
