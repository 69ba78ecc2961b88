import { RedEvave, StoreMgr } from '@core/globals'
import type { NewRecord } from '@store/storeMgr'
import { ask, type Source, take } from '../../../model'
import { clientOf } from '../../account/AccountChain'
import { FixedFeeTransfer } from '../../account/accountTx'
import type { KeyNode } from '../../keys'
import { type AccountReply, TXSUBTYPE } from '../client'
import { signTransfer } from '../encode'
import type { BinanceNetwork } from '../network'
import type { BinanceBNB } from './BinanceBNB'

type TransferRecord = NewRecord<'TransactionBNBMgr'>

/** `Remarks` is the memo, which the receiver reads too. */
export class TransactionBNB extends FixedFeeTransfer<TransferRecord> {
  declare Coin: BinanceBNB | null
  /** The explorer also lists the chain's other assets. */
  declare TxAsset: string
  declare TxSubtype: number

  protected override setDefaults(): void {
    super.setDefaults()
    this.TxAsset = 'BNB'
    this.TxSubtype = TXSUBTYPE.TRANSFER
  }
  override initWithSourceData(source: Source<TransferRecord>): void {
    super.initWithSourceData(source)
    take(this as TransactionBNB, source, 'TxAsset', 'TxSubtype')
    // Anybody may issue an asset: it must not pass for BNB
    if (this.TxAsset !== 'BNB') this.TokenSymbol = this.TxAsset
  }

  override get RunInNetwork(): BinanceNetwork | null {
    return (this.BelongToWallet ?? RedEvave.Blockchain).BinanceNetwork
  }

  override async constructTransaction({ privateKey }: KeyNode): Promise<this> {
    const client = clientOf(this.RunInNetwork, 'network is null')
    const { FromAddress: from, ToAddress: to } = this
    const account = await ask<AccountReply>((callback) => client.getAccountNumber(from, callback)).catch(
      (cause: unknown) => Promise.reject(new Error('nonce is null', { cause })),
    )
    const numbers = { accountNumber: BigInt(account.accountNumber), sequence: BigInt(account.sequence) }
    const transfer = { from, to, amount: BigInt(this.Amount), memo: this.Remarks ?? '', ...numbers }
    this.signedAs(signTransfer(transfer, privateKey))
    this.Coin?.takeAccountNumber(account.accountNumber)
    this.Nonce = account.sequence
    return this
  }

  protected override get changing() {
    return ['Remarks', 'TxAsset', 'TxSubtype', 'Amount']
  }
  protected override changedBy(info: Source<TransferRecord>): Source<TransferRecord> {
    return { ...super.changedBy(info), ...(info.Nonce !== undefined && { Nonce: String(info.Nonce) }) }
  }

  protected override get store() {
    return StoreMgr.TransactionBNBMgr
  }
  protected override record(): TransferRecord | null {
    const record = this.transferRecord()
    const { TxType, TxAsset, TxSubtype } = this
    return record && { ...record, TxType, TxAsset, TxSubtype, Nonce: String(this.Nonce) }
  }
}
