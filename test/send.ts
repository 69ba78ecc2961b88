import { expect } from 'vitest'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { sendPayment } from '@nk/blockchain/payment/send'

/** Sends a signed transaction as the app does, and expects the network to take it. */
export async function send<T extends BlockchainTransaction>(transaction: T): Promise<T> {
  expect(await sendPayment(transaction)).toEqual({ error: false, message: '', data: transaction.Hash })
  return transaction
}
