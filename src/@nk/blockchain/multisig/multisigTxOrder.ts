import { BlockchainDef, RedEvave } from '@core/globals'
import { Tools } from '@core/tools'
import type { BlockchainTransaction } from '../coin/BlockchainTransaction'
import { type Source, StoredModel, take } from '../model'
import type { ChainNetworkDescriptor } from '../network/ChainNetworkDescriptor'
import type { WalletAccount } from '../wallet/WalletAccount'
import type { MultisigAccount } from './multisigModule'

/** The execution is final with more confirmations than this. */
const FINAL = 6

export interface PartnerSign {
  readonly Address: string
  readonly Sign: string
}

/** A transaction of a contract multisig account, which its partners sign one by one. */
export abstract class multisigTxOrder<R extends object = object> extends StoredModel<R> {
  declare UID: string | null
  declare WalletID: string | null
  declare BelongToChain: string | null
  declare Partners: string[]
  /** How many signatures it needs. */
  declare Threshold: number
  declare hadSigned: PartnerSign[]
  /** What the order carries out. */
  declare Transaction: BlockchainTransaction | null
  declare CreateTime: number
  declare Tag: string | null
  declare _ExecTransactionDBInfo: string | null
  declare _ExecTransaction: BlockchainTransaction | null

  protected override setDefaults(): void {
    Object.assign(this, { UID: null, WalletID: null, BelongToChain: null, Transaction: null, Tag: null })
    Object.assign(this, { Partners: [], Threshold: 0, hadSigned: [], CreateTime: 0 })
    Object.assign(this, { _ExecTransactionDBInfo: null, _ExecTransaction: null })
  }

  override initWithSourceData(source: Source<R>): void {
    take(
      this as multisigTxOrder,
      source,
      'UID',
      'WalletID',
      'Threshold',
      'Transaction',
      'CreateTime',
      'Tag',
      'BelongToChain',
    )
    const { Partners, hadSigned, ExecTransaction } = source
    if (typeof Partners === 'string') this.Partners = Tools.JSONParse<string[]>(Partners) ?? []
    if (typeof hadSigned === 'string') this.hadSigned = Tools.JSONParse<PartnerSign[]>(hadSigned) ?? []
    if (typeof ExecTransaction === 'string') this._ExecTransactionDBInfo = ExecTransaction
  }

  override get DBKey(): string | null {
    return this.UID
  }

  /** The transaction that had the account's contract carry the order out. Built on first use. */
  get ExecTransaction(): BlockchainTransaction | null {
    const held = this._ExecTransaction
    // It asks the chain through the wallet that has paid, which may have been deleted since
    if (held?.Coin && !held.Coin.BelongToWallet) this._ExecTransaction = this._ExecTransactionWithInfo({ ...held })
    const info = held ? null : Tools.JSONParse<Source>(this._ExecTransactionDBInfo)
    if (info) this._ExecTransaction = this._ExecTransactionWithInfo(info)
    return this._ExecTransaction
  }
  set ExecTransaction(transaction: BlockchainTransaction | null) {
    this._ExecTransaction = transaction
    this._ExecTransactionDBInfo = null
  }
  abstract _ExecTransactionWithInfo(info: Source): BlockchainTransaction | null

  /** The chain has the call, and it did nothing: the signatures still hold. */
  get hasExecFailed(): boolean {
    return this.ExecTransaction?.ReceiptStatus === BlockchainDef.TX_RECEIPT_STATUS.FAIL
  }
  /** Sent, and not refused by the contract. */
  get isOnItsWay(): boolean {
    return !!this.ExecTransaction && !this.hasExecFailed
  }
  isOrderCompleted(): boolean {
    return (this.ExecTransaction?.ConfirmBlock ?? 0) > FINAL && !this.hasExecFailed
  }

  get BelongToWallet(): WalletAccount | null {
    return RedEvave.walletWithID(this.WalletID)
  }
  get MultisigAccount(): MultisigAccount | null {
    return RedEvave.WalletMgr.MultisigAccounts.find(({ WalletID }) => WalletID === this.WalletID) ?? null
  }
  get MultisigAccountAddress(): string | null {
    return this.MultisigAccount?.Address ?? null
  }
  get MultisigNetwork(): MultisigAccount['MultisigNetwork'] {
    return this.MultisigAccount?.MultisigNetwork ?? null
  }
  get RunInNetwork(): ChainNetworkDescriptor | null {
    return this.BelongToChain ? RedEvave.Blockchain.getNetworkOfChain(this.BelongToChain) : null
  }

  /** Newest first. */
  static sortCompare(a: { readonly CreateTime: number }, b: { readonly CreateTime: number }): number {
    return b.CreateTime - a.CreateTime
  }
}
