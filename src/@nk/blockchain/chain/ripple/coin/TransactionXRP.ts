import { _t, RedEvave, StoreMgr } from '@core/globals'
import { Tools } from '@core/tools'
import type { NewRecord } from '@store/storeMgr'
import type { SendReply, SignedAnswer } from '../../../coin/BlockchainTransaction'
import { ask, type Source, take } from '../../../model'
import type { Found } from '../../../payment/state'
import { AccountTransaction } from '../../account/accountTx'
import type { KeyNode } from '../../keys'
import { RippleWebSocketNetwork, type XrpBalance } from '../client'
import { checkSigned, type Payment, signPayment } from '../encode'
import type { RippleNetwork } from '../network'

type PaymentRecord = NewRecord<'TransactionXRPMgr'>

const ledgerFields = ['Sequence', 'LedgerVersion', 'IndexInLedger', 'SourceTag', 'DestinationTag'] as const

const noSequence = (code: number) => `${_t('sendTxPage.cannotGetSequence')}(code${code})`

export class TransactionXRP extends AccountTransaction<PaymentRecord> {
  declare Sequence: number
  /** Index of the ledger that holds it; 0 until there is one. */
  declare LedgerVersion: number
  declare IndexInLedger: number
  // By these a service tells its customers apart; 0 is none
  declare SourceTag: number
  declare DestinationTag: number

  protected override setDefaults(): void {
    super.setDefaults()
    for (const field of ledgerFields) this[field] = 0
  }
  override initWithSourceData(source: Source<PaymentRecord>): void {
    super.initWithSourceData(source)
    take(this as TransactionXRP, source, ...ledgerFields)
  }

  override get RunInNetwork(): RippleNetwork | null {
    return (this.BelongToWallet ?? RedEvave.Blockchain).XrpNetwork
  }

  /** What gets signed, by the phone's key or by an outside signer. A remark stays on the phone. */
  getRawTxInfo(): Payment {
    const { FromAddress: Account, TxFee: Fee, ToAddress: Destination, DestinationTag, Amount, Sequence } = this
    const tag = DestinationTag ? { DestinationTag } : {}
    return { TransactionType: 'Payment', Account, Fee, Destination, ...tag, Amount, Sequence }
  }
  override async constructTransaction({ privateKey }: KeyNode): Promise<this> {
    return this.signedAs(signPayment(this.getRawTxInfo(), privateKey))
  }
  protected override async readSigned({ txHex }: SignedAnswer): Promise<Source> {
    const { hash, rawTx } = checkSigned(this.getRawTxInfo(), txHex)
    return { Hash: hash, RawTxData: rawTx }
  }

  /** A server keeps a payment with a later sequence, and may carry it out long after the user has given it up. */
  override sendTransaction(params: object | null, callback: (reply: SendReply) => void): void {
    if (!this.RawTxData || !this.WalletID) return super.sendTransaction(params, callback)
    void this.sequenceProblem().then((problem) => {
      if (problem) callback({ error: true, message: `${_t('sendTxPage.verifyFail')}: ${problem}`, data: null })
      else super.sendTransaction(params, callback)
    })
  }
  private async sequenceProblem(): Promise<string | null> {
    const client = this.RunInNetwork?.Network
    if (!client) return noSequence(303)
    const account = await ask<XrpBalance>((callback) => client.getBalance(this.FromAddress, callback)).catch(() => null)
    if (!account) return noSequence(302)
    if (!Tools.isSameAddress(account.address, this.FromAddress)) return noSequence(301)
    if (account.sequence === undefined) return noSequence(302)
    if (account.sequence === this.Sequence) return null
    return `${_t('sendTxPage.sequenceDifferent')}(${this.Sequence}vs${account.sequence})`
  }

  override async findUnlisted(): Promise<Found> {
    const { Network: client } = this.RunInNetwork ?? {}
    if (!client) return 'unknown'
    const { sequence } = await ask<XrpBalance>((callback) => client.getBalance(this.FromAddress, callback))
    if (sequence === undefined) return 'unknown'
    if (sequence <= this.Sequence) return 'unlisted'
    // Whatever has used the sequence: histories list payments alone
    const used =
      client instanceof RippleWebSocketNetwork && (await client.hashOfSequence(this.FromAddress, this.Sequence))
    return used && !Tools.isSameAddress(used, this.Hash) ? 'dead' : 'unknown'
  }
  override get claims(): readonly string[] {
    return [`${this.FromAddress} ${this.Sequence}`]
  }
  protected override get changing() {
    return ledgerFields
  }
  protected override get store() {
    return StoreMgr.TransactionXRPMgr
  }
}
