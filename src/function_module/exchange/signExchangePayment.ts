import { reasonOf } from '@core/tools'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { confirmLockAddress } from './lockAddress'
import type { T2TDExchanger } from './T2TDExchanger'
import type { T2TDexOrderBase } from './T2TDexOrderBase'

/** Screens word a failure by its step. */
export class ExchangeSigningError extends Error {
  constructor(
    readonly step: 'payment' | 'order' | 'message',
    cause: unknown,
  ) {
    super(reasonOf(cause), { cause })
  }
}

export interface ExchangePayment {
  readonly exchanger: T2TDExchanger
  readonly wallet: HDWallet
  /** Built, and not signed yet. */
  readonly transaction: BlockchainTransaction
  /** What the user was shown as the payout, in display units; else the exchanger works it out. */
  readonly output?: string
}

const failAt = (step: ExchangeSigningError['step']) => (cause: unknown) =>
  Promise.reject(new ExchangeSigningError(step, cause))

/** Signs a payment and its order, and attaches the order. Register that before the payment goes out. */
export async function signExchangePayment(
  { exchanger, wallet, transaction, output }: ExchangePayment,
  password: string,
): Promise<T2TDexOrderBase> {
  await confirmLockAddress(exchanger).catch(failAt('order'))
  const { hash, rawTx } = await wallet.signTransaction(transaction, password).catch(failAt('payment'))
  Object.assign(transaction, { Hash: hash, RawTxData: rawTx, ExchangeOutValue: output })

  const paymentToken: BlockChainCoin | null = transaction.Coin
  const provideToken = exchanger.provideTokenInWallet(wallet)
  if (!paymentToken || !provideToken) throw new ExchangeSigningError('order', 'No receive token added')
  const made = exchanger.createExchangeOrder({ paymentTx: transaction, paymentToken, provideToken })
  if (made.error) throw new ExchangeSigningError('order', made.message)
  if (!made.data) throw new ExchangeSigningError('order', 'This pair takes no orders')

  await made.data.signOrderMessage(wallet, password).catch(failAt('message'))
  transaction.T2TExchangeOrder = made.data
  return made.data
}
