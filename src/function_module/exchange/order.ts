import type { ValueRecord } from '@nk/blockchain/chain/units'

/** How far an exchange order has come. The exchange server sends these numbers. */
export const OrderStatus = {
  PaymentTxRunFailAndOrderCancel: -5,
  MismatchOrderAndPaymentTx: -4,
  HadCreatedOrderHash: -3,
  HaveNoOrderHash: -2,
  HaveNoPaymentTxHash: -1,
  WaitingForPaymentTxConfirm: 0,
  WaitingForProvideTxHash: 1,
  WaitingForProvideTxConfirm: 2,
  OrderDoneSuccess: 3,
} as const

/** What screens of coins and transactions read of an exchange order. */
export interface ExchangeOrder {
  readonly OrderID: string
  readonly Tag: string
  readonly Status: number
  readonly Time: number
  readonly LockAddress: string | null
  readonly PaymentAddress: string
  readonly PaymentTxHash: string | null
  readonly PaymentTxConfirmBlock: number
  readonly PaymentTokenPrice: string
  readonly ProvideToAddress: string
  readonly ProvideTxHash: string | null
  /** Negative while the payout is unconfirmed. */
  readonly ProvideTxConfirmBlock: number
  readonly ProvideTokenPrice: string
  readonly Payment2ProvideRate: string
  /** A fraction: 0.003 is three per mille. */
  readonly Payment2ProvideFeeRate: string
  /** Whether the order knows the prices of its time. */
  readonly RecorderCoinPrice: boolean
  paymentTokenSymbol(): string
  provideToTokenSymbol(): string
  paymentValueString(): Pick<ValueRecord, 'defaultUnit'>
  provideValueString(): Pick<ValueRecord, 'defaultUnit'>
  statusToString(): string
  updateOrderInfo(): Promise<unknown>
}
