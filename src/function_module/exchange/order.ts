const beforePayout = {
  PaymentTxRunFailAndOrderCancel: -5,
  MismatchOrderAndPaymentTx: -4,
  HadCreatedOrderHash: -3,
  HaveNoOrderHash: -2,
  HaveNoPaymentTxHash: -1,
  WaitingForPaymentTxConfirm: 0,
} as const

/** How far an exchange order has come. The exchange server sends these numbers. */
export const OrderStatus = {
  ...beforePayout,
  WaitingForProvideTxHash: 1,
  WaitingForProvideTxConfirm: 2,
  OrderDoneSuccess: 3,
} as const

/** The same for an order whose payout the user claims, in the order of its life: 4 comes between 1 and 2. */
export const ClaimMappingOrderStatus = {
  ...beforePayout,
  WaitingForSignPrintAuthorize: 1,
  SignedPrintAuthorize: 4,
  WaitingForClaimTxConfirm: 2,
  OrderDoneSuccess: 3,
} as const
