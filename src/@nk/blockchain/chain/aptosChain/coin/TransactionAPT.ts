import { RedEvave } from '@core/globals'
import { pick } from '../../../coin/BlockchainTransaction'
import { type Source, take } from '../../../model'
import { clientOf } from '../../account/AccountChain'
import { TransactionNorvikDAduriMainToken } from '../../evm/transaction'
import type { KeyNode } from '../../keys'
import { signTransfer } from '../encode'
import type { APTNetwork } from '../network'

/** Units of gas: enough for a transfer that opens the receiver's account. */
export const MAX_GAS = '2000'
/** Seconds from the signature to the last block that may take it. */
const LIFETIME = 600

/** `GasPrice` is in octas once it is signed. */
export class TransactionAPT extends TransactionNorvikDAduriMainToken {
  /** The entry function that it called, without its address. */
  declare Function: string | null

  protected override setDefaults(): void {
    super.setDefaults()
    this.Function = null
  }
  override initWithSourceData(source: Source): void {
    super.initWithSourceData(source)
    take(this as TransactionAPT, source, 'Function')
  }

  override get RunInNetwork(): APTNetwork | null {
    return (this.BelongToWallet ?? RedEvave.Blockchain).AptNetwork
  }

  /** Nothing of it can be signed in Ethereum's form. */
  protected override call(): null {
    return null
  }
  override async estimateGasLimit(): Promise<string> {
    return MAX_GAS
  }

  /** The gas that the form gave is Ethereum's: the node's price takes its place. */
  override async constructTransaction({ privateKey }: KeyNode): Promise<this> {
    const client = clientOf(this.RunInNetwork, 'Network === null')
    // A node that could name the chain would get signatures for another one
    const { ChainID: chainId } = this.RunInNetwork!
    const [{ time }, gasPrice] = await Promise.all([client.getLedgerInfo(), client.getGasPrice()])
    const { FromAddress: from, ToAddress: to, Amount: amount, Nonce: sequence } = this
    const transfer = { from, to, amount, sequence, maxGas: MAX_GAS, gasPrice, expiry: time + LIFETIME, chainId }
    this.signedAs(signTransfer(transfer, privateKey))
    this.GasPrice = gasPrice
    this.GasLimit = MAX_GAS
    return this
  }

  /** No block is ever taken back, and nodes count no confirmations. */
  override get isUnsettled(): boolean {
    return false
  }

  protected override changedBy(info: Source): Source {
    return { ...super.changedBy(info), ...pick(info, ['Function']) }
  }
}
