import type { Texts } from './languages'

export const exchange = {
  T2TExchange: {
    exchangeOut: ['Exchange payment', '兑换付款', '兌換付款', '交換の支払い'],
    exchangeIn: ['Exchange payout', '兑换到账', '兌換到帳', '交換の受け取り'],
    lockAddress: ['exchange', '兑换地址', '兌換地址', '交換所'],
    OrderInfo: ['Exchange', '兑换', '兌換', '交換'],
    OrderID: ['Order', '订单号', '訂單號', '注文番号'],
    OrderTime: ['Ordered', '下单时间', '下單時間', '注文日時'],
    OrderStatus: ['State', '状态', '狀態', '状態'],
    paymentAddress: ['Paid from', '付款地址', '付款地址', '支払い元'],
    paymentValue: ['Paid', '付款金额', '付款金額', '支払額'],
    provideToAddress: ['Paid out to', '到账地址', '到帳地址', '受取先'],
    provideToValue: ['Payout', '到账金额', '到帳金額', '受取額'],
    paymentTokenPrice: ['Price', '价格', '價格', '価格'],
    provideTokenPrice: ['Price', '价格', '價格', '価格'],
    exchangeRate: ['Rate', '汇率', '匯率', 'レート'],
    feeRate: ['Exchange fee', '兑换费率', '兌換費率', '交換手数料'],
    OrderConfirmBlockPayment: ['Confirmations of the payment', '付款确认数', '付款確認數', '支払いの承認数'],
    OrderConfirmBlockProvide: ['Confirmations of the payout', '到账确认数', '到帳確認數', '受け取りの承認数'],
    txUnconfirmed: ['Unconfirmed', '未确认', '未確認', '未承認'],
  },
} as const satisfies Texts
