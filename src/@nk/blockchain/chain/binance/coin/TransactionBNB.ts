import { RedEvave, StoreMgr } from '@core/globals'
import type { NewRecord } from '@store/storeMgr'
import type { SignedAnswer } from '../../../coin/BlockchainTransaction'
import { ask, type Source, take } from '../../../model'
import { nextNonce } from '../../../payment/sentFrom'
import type { Found } from '../../../payment/state'
import { clientOf } from '../../account/AccountChain'
import { FixedFeeTransfer } from '../../account/accountTx'
import type { KeyNode } from '../../keys'
import { type AccountReply, TXSUBTYPE } from '../client'
import { CHAIN_ID, checkSigned, signTransfer } from '../encode'
import type { BinanceNetwork } from '../network'
import type { BinanceBNB } from './BinanceBNB'

type TransferRecord = NewRecord<'TransactionBNBMgr'>

export class TransactionBNB extends FixedFeeTransfer<TransferRecord> {
  declare Coin: BinanceBNB | null
  /** The explorer also lists the chain's other assets. */
  declare TxAsset: string
  declare TxSubtype: number
  /** Everybody can read it on the chain. */
  declare Memo: string
  /** What an offline device was told of the account. */
  declare private requested?: AccountReply

  protected override setDefaults(): void {
    super.setDefaults()
    this.TxAsset = 'BNB'
    this.TxSubtype = TXSUBTYPE.TRANSFER
    this.Memo = ''
  }
  override initWithSourceData(source: Source<TransferRecord>): void {
    super.initWithSourceData(source)
    take(this as TransactionBNB, source, 'TxAsset', 'TxSubtype', 'Memo')
    // Earlier versions kept it where the note is
    if (typeof source.Memo !== 'string') take(this as TransactionBNB, { Memo: source.Remarks }, 'Memo')
    // Anybody may issue an asset: it must not pass for BNB
    if (this.TxAsset !== 'BNB') this.TokenSymbol = this.TxAsset
  }

  override get RunInNetwork(): BinanceNetwork | null {
    return (this.BelongToWallet ?? RedEvave.Blockchain).BinanceNetwork
  }

  private async askForAccount(): Promise<AccountReply> {
    const client = clientOf(this.RunInNetwork, 'network is null')
    const account = await ask<AccountReply>((callback) => client.getAccountNumber(this.FromAddress, callback)).catch(
      (cause: unknown) => Promise.reject(new Error('nonce is null', { cause })),
    )
    this.Coin?.takeAccountNumber(account.accountNumber)
    return account
  }
  /** The server doesn't count what waits for a block. */
  private async accountToSign(): Promise<AccountReply> {
    const account = await this.askForAccount()
    return { ...account, sequence: this.Coin ? nextNonce(this.Coin, account.sequence) : account.sequence }
  }
  private transferOf({ accountNumber, sequence }: AccountReply) {
    const numbers = { accountNumber: BigInt(accountNumber), sequence: BigInt(sequence) }
    const { FromAddress: from, ToAddress: to } = this
    return { from, to, amount: BigInt(this.Amount), memo: this.Memo, ...numbers }
  }

  override async constructTransaction({ privateKey }: KeyNode): Promise<this> {
    const account = await this.accountToSign()
    this.signedAs(signTransfer(this.transferOf(account), privateKey))
    this.Nonce = account.sequence
    return this
  }

  override async contextForSigner() {
    this.requested = await this.accountToSign()
    const { accountNumber, sequence: nonce } = this.requested
    return { chainId: CHAIN_ID, accountNumber, nonce, memo: this.Memo }
  }
  protected override async readSigned({ txHex }: SignedAnswer): Promise<Source> {
    if (!this.requested) throw new Error('No signature was asked for.')
    const { hash, rawTx } = checkSigned(this.transferOf(this.requested), txHex)
    return { Hash: hash, RawTxData: rawTx, Nonce: this.requested.sequence }
  }

  /** It holds until another payment has taken its sequence. */
  override async findUnlisted(): Promise<Found> {
    return (await this.askForAccount()).sequence <= this.Nonce ? 'unlisted' : 'unknown'
  }
  /** The signature settles its sequence. No list tells it. */
  override get claims(): readonly string[] {
    return this.Hash && (this.isLocalSendTx || this.Nonce > 0) ? super.claims : []
  }

  protected override get changing() {
    return ['Memo', 'TxAsset', 'TxSubtype', 'Amount']
  }
  protected override changedBy(info: Source<TransferRecord>): Source<TransferRecord> {
    return { ...super.changedBy(info), ...(info.Nonce !== undefined && { Nonce: String(info.Nonce) }) }
  }

  protected override get store() {
    return StoreMgr.TransactionBNBMgr
  }
  protected override get recordForms() {
    return { Nonce: String(this.Nonce) }
  }
}
