import type { Texts } from './languages'

export const orders = {
  PushMessagePage: { message: ['Message', '消息', '訊息', 'メッセージ'] },
  manageTxListPage: {
    bnbCrossChain: ['To another chain', '跨链转账', '跨鏈轉帳', '別のチェーンへ'],
  },
  QRPaymentPage: {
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
} as const satisfies Texts
