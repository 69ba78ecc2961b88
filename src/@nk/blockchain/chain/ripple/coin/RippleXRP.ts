import { StoreMgr } from '@core/globals'
import { Tools } from '@core/tools'
import type { NewRecord } from '@store/storeMgr'
import { type Source, take } from '../../../model'
import { type AccountSource, clientOf } from '../../account/AccountChain'
import { AccountCoin } from '../../account/AccountCoin'
import { type Activity, NOT_ACTIVATED, type XrpBalance } from '../client'
import type { RippleNetwork } from '../network'
import { RippleUtil } from '../util'
import type { TransactionXRP } from './TransactionXRP'

type CoinRecord = NewRecord<'CoinXRPMgr'>

/** Amount and fee are drops. */
interface NewPayment {
  readonly toAddress: string
  readonly amountDrop: string
  readonly txFee: string
  /** 0 stands for the coin's own. */
  readonly sequence?: number
  readonly destinationTag?: number
}

/** Milliseconds after its loading at which a coin asks whether its account is activated. */
const FIRST_CHECK = 3000

/** The ledger has told no balance of an account that may not be there. */
class NoBalance extends Error {}

export class RippleXRP extends AccountCoin<CoinRecord, TransactionXRP, XrpBalance> {
  /** What the account's next transaction must carry. */
  declare Sequence: number
  /** The ledger objects that the account owns. */
  declare OwnerCount: number
  /** An account exists once it has been funded. Null until the ledger has said. */
  declare isActivity: boolean | null

  protected override setDefaults(): void {
    super.setDefaults()
    this.Sequence = this.OwnerCount = 0
    this.isActivity = null
  }
  override initWithSourceData(source: Source<CoinRecord>): void {
    super.initWithSourceData(source)
    take(this as RippleXRP, source, 'Sequence', 'OwnerCount', 'isActivity')
    setTimeout(() => {
      // Lists of what a wallet may hold make coins as well
      if (this.BelongToWallet?.HoldingChainCoinXRP !== this) return
      this.checkAddressActivity().catch((error: unknown) => console.log('checkAddressActivity error: ', error))
    }, FIRST_CHECK)
  }

  override get RunInNetwork(): RippleNetwork | null {
    return this.BelongToWallet?.XrpNetwork ?? null
  }

  // Balance and activation

  /** An account that isn't there has nothing. */
  override get isBalanceKnown(): boolean {
    return this.isActivity === false || super.isBalanceKnown
  }
  /** Resolves with the balance; with "0" while the account isn't there. */
  override async getBalance(): Promise<string> {
    try {
      await super.getBalance()
      return this._BalanceCache
    } catch (error) {
      if (error instanceof NoBalance) return '0'
      throw error
    }
  }
  protected override async askForBalance(client: AccountSource<XrpBalance>, address: string): Promise<XrpBalance> {
    try {
      return await super.askForBalance(client, address)
    } catch (error) {
      if (this.isActivity === null && (error as Error).message === NOT_ACTIVATED) this.setActivity(false)
      throw this.isActivity === false ? new NoBalance() : error
    }
  }
  protected override isOwnBalance(address: string): boolean {
    return Tools.isSameAddress(address, this.Address)
  }
  /** A "not activated" stays: only the check of the activation lifts it. */
  protected override takeWithBalance({ sequence = this.Sequence, OwnerCount = this.OwnerCount }: XrpBalance): void {
    this.Sequence = sequence
    this.OwnerCount = OwnerCount
    this.updatePureProperty({ Sequence: sequence, OwnerCount })
    if (this.isActivity === null) this.setActivity(true)
  }
  getTransactionCount(): Promise<string> {
    return this.getBalance()
  }
  updateSequence(): Promise<string> {
    return this.getTransactionCount()
  }

  async checkAddressActivity(): Promise<boolean> {
    const { Address } = this
    if (!Address || !this.isValidatdAduriAddress(Address)) throw new Error('Null address')
    const client = clientOf(this.RunInNetwork, 'Network null')
    const { isActivity } = await this.ask<Activity>((callback) => client.checkActivity(Address, callback))
    this.setActivity(isActivity)
    return isActivity
  }
  private setActivity(isActivity: boolean): void {
    this.isActivity = isActivity
    this.updatePureProperty({ isActivity })
  }

  // Payments

  /** In drops: what has to stay in the account. Only a fee may take of it. */
  get reserve(): number {
    return RippleUtil.reserveOf(this.OwnerCount)
  }
  /** Null for a wrong address, amount or fee, and without a sequence. */
  createNewTransaction({ toAddress, amountDrop, txFee, sequence = -1, destinationTag }: NewPayment) {
    const areDrops = [amountDrop, txFee].every((drops) => /^\d+$/.test(drops))
    if (!areDrops || sequence < 0 || !this.isValidatdAduriAddress(toAddress)) return null
    const numbers = { Sequence: sequence || this.Sequence, DestinationTag: destinationTag }
    return this.newPayment({ ToAddress: toAddress, Amount: amountDrop, TxFee: txFee, ...numbers })
  }

  // The record

  private get accountState() {
    const { Sequence, OwnerCount, isActivity } = this
    return { Sequence, OwnerCount, isActivity }
  }
  protected override get store() {
    return StoreMgr.CoinXRPMgr
  }
  protected override record(): CoinRecord | null {
    const record = this.accountRecord()
    return record && { ...record, ...this.accountState }
  }
  override cleanAllInfo(): void {
    this.Sequence = 0
    super.cleanAllInfo()
  }
  override migrationInfo() {
    return { ...this.accountState, ...this.migrationBaseCoinInfo() }
  }
}
