import type { NorvikDAduriTransaction } from '../chain/evm/transaction'

/** A payment as a sign request tells it. Nothing ties that to the hash. */
export interface ClaimedPayment {
  readonly FromAddress: string
  readonly ToAddress: string
  /** For an NFT its name. */
  readonly TokenSymbol: string
  /** Absent for an NFT that exists once. */
  readonly AmountDefaultUnit?: string
  readonly ImageUrl?: string
}

export function describePayment(transaction: NorvikDAduriTransaction): ClaimedPayment {
  const { FromAddress, ToAddress, TokenSymbol } = transaction
  return { FromAddress, ToAddress, TokenSymbol, AmountDefaultUnit: transaction.AmountString().defaultUnit }
}
