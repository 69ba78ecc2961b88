import { RedEvave, StoreMgr } from '@core/globals'
import { HOUR, MINUTE } from '@core/spans'
import type { NewRecord } from '@store/storeMgr'
import type { SignedAnswer } from '../../../coin/BlockchainTransaction'
import type { Callback, Source } from '../../../model'
import type { Found } from '../../../payment/state'
import { clientOf } from '../../account/AccountChain'
import { FixedFeeTransfer } from '../../account/accountTx'
import type { KeyNode } from '../../keys'
import type { SubscanSOLNetwork } from '../client'
import { blockhashIn, checkSigned, signTransfer } from '../encode'
import type { SolanaNetwork } from '../network'

type TransferRecord = NewRecord<'TransactionSOLMgr'>

/** A blockhash lasts under two minutes, but a node that lags calls a new one invalid too. */
const LONG_AFTER_BLOCKHASH = 10 * MINUTE
/** By so much the phone's clock may be ahead. */
const CLOCK_ERROR = HOUR

export class TransactionSOL extends FixedFeeTransfer<TransferRecord> {
  /** The blockhash that an offline device was told. */
  declare private requested?: string

  override get RunInNetwork(): SolanaNetwork | null {
    return (this.BelongToWallet ?? RedEvave.Blockchain).SolanaNetwork
  }

  private askForBlockhash(): Promise<string> {
    return clientOf(this.RunInNetwork, 'Network === null').getRecentBlockhash()
  }
  private transferAt(blockhash: string) {
    return { from: this.FromAddress, to: this.ToAddress, lamports: this.Amount, blockhash }
  }

  override async constructTransaction({ privateKey }: KeyNode): Promise<this> {
    return this.signedAs(signTransfer(this.transferAt(await this.askForBlockhash()), privateKey))
  }

  override async contextForSigner() {
    this.requested = await this.askForBlockhash()
    return { blockhash: this.requested }
  }
  protected override async readSigned({ txHex }: SignedAnswer): Promise<Source> {
    if (!this.requested) throw new Error('No signature was asked for.')
    const { hash, rawTx } = checkSigned(this.transferAt(this.requested), txHex)
    return { Hash: hash, RawTxData: rawTx }
  }

  protected override lookUpAt(client: SubscanSOLNetwork, callback: Callback<Source>): void {
    client.getTransaction(this.Hash, callback, this.Coin?.Address || this.FromAddress)
  }
  override async findUnlisted(): Promise<Found> {
    const { Hash, RawTxData, Time } = this
    if (!RawTxData) return 'unknown'
    const client = clientOf(this.RunInNetwork, 'Network === null')
    const span = [Time - CLOCK_ERROR, Time + LONG_AFTER_BLOCKHASH] as const
    return (await client.isDropped(Hash, blockhashIn(RawTxData), ...span)) ? 'dead' : 'unlisted'
  }

  override get givesWayAfter(): number {
    return Infinity
  }
  /** A payment is tied to a recent block, not to a place among the account's own. */
  override get claims(): readonly string[] {
    return []
  }

  protected override get changing() {
    return ['FromAddress', 'ToAddress', 'Amount']
  }
  /** A transfer made here keeps the time of its making. */
  protected override changedBy(info: Source<TransferRecord>): Source<TransferRecord> {
    const { Time: _, ...changed } = super.changedBy(info)
    return changed
  }

  protected override get store() {
    return StoreMgr.TransactionSOLMgr
  }
}
