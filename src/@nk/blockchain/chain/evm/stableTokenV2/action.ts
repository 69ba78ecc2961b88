import type { BigNumber } from '@core/bigNumber'
import { APP_EVENT, sendAppEvent } from '@core/events'
import { BlockchainDef, StoreMgr } from '@core/globals'
import { Tools } from '@core/tools'
import type { NewRecord } from '@store/storeMgr'
import type { SendReply } from '../../../coin/BlockchainTransaction'
import { isKnown, lookUp } from '../../../payment/lookUp'
import type { Journal } from '../../../payment/journals'
import { type SendOptions, sendPayment } from '../../../payment/send'
import { type Source, StoredModel, take, unlessRefused } from '../../../model'
import type { MultisigAccount } from '../../../multisig/multisigModule'
import type { NorvikDAduriMultisigTxOrder as Order } from '../../../multisig/order'
import type { WalletAccount } from '../../../wallet/WalletAccount'
import { BlockchainTools } from '../../abiTools'
import { formatTokenValue, type ValueRecord } from '../../units'
import { checkDecimals, NorvikDAduriContractTransaction } from '../contractTx'
import { frozenCodes, type FrozenState, ZERO_ADDRESS } from './contract'
import type { nstAdmin, RoleTag } from './roles'
import type { NorvikStableTokenV2 } from './token'

export type ActionRecord = NewRecord<'EthTestSTV2AdminActionMgr'>
export type ActionTxRecord = NewRecord<'EthTestSTV2AdminActionTxMgr'>

export const NSTV2AdminActionStage = {
  Initialization: 'Initialization',
  WaitingSignTx: 'WaitingSignActionTx',
  SendActionTx: 'HadSendApplicationTxToNetwork',
  ActionTxConfirmed: 'ApplicationTxHadConfirmed',
  ActionTxContractFail: 'ApplicationTxContractRunFailed',
} as const
const stages = NSTV2AdminActionStage

/** The `Tag` of the orders that partners sign for an action. */
const ACTION_ORDER_TAG = 'nkstv2 action tx'

/** What an action may carry. Each kind has some of it; the rest is null. */
interface Fields {
  /** The contract's code of the role that changes hands. */
  Role: string | null
  ChangeToAddress: string | null
  /** Seconds to wait. */
  Delay: number | null
  /** The role's `PendingSchedule` when the action was made. */
  Schedule: number | null
  ToAddress: string | null
  AimAddress: string | null
  /** In the smallest unit. */
  Amount: string | null
  SetFrozenState: FrozenState | null
}
export type ActionData = Partial<Fields>

export interface ActionRow {
  readonly tag: string
  readonly method: string
  /** The arguments of the call. */
  readonly call?: readonly (keyof Fields)[]
  /** What `ActionData` holds, where that is more than the arguments. */
  readonly stored?: readonly (keyof Fields)[]
  /** What a signing request tells the partners. */
  readonly request?: readonly (keyof Fields)[]
}
export type ActionClass = (new (source: Source) => nstAdminAction) & { readonly ActionType: string }

/** An action as partners are asked to sign it. Every address is the `AimAddress`, and `Amount` is in whole tokens. */
export interface ActionRequest extends Pick<
  ActionData,
  'AimAddress' | 'Amount' | 'Delay' | 'Schedule' | 'SetFrozenState'
> {
  readonly Admin: RoleTag
  readonly ActionType: string
  readonly Symbol?: string
}

export interface ActionTxParams {
  /** In gwei. */
  readonly gasPrice?: BigNumber.Value
  readonly gasLimit?: BigNumber.Value
  readonly nonce?: number
  readonly inputData?: string
}

/** The one call of an action. It is kept by its hash alone, apart from the token's transfers. */
export abstract class nstAdminActionTx extends NorvikDAduriContractTransaction<ActionTxRecord> {
  declare Coin: NorvikStableTokenV2 | null
  /** The call has an amount. Any other one, such as a pause, must not wait for the token's decimals. */
  declare hasAmount: boolean

  protected override setDefaults(): void {
    super.setDefaults()
    this.hasAmount = false
  }
  override async checkBeforeSigning(): Promise<void> {
    if (this.hasAmount) await checkDecimals(this)
  }

  get isNKSTV2ActionTx(): boolean {
    return true
  }
  override get TxType(): string {
    return BlockchainDef.TX_TYPE.CONTRACTTX
  }
  override get TokenName(): string | null {
    return this.Coin?.Name ?? null
  }
  get Contract(): string | null {
    return this.Coin?.Contract ?? null
  }
  override AmountString(): ValueRecord {
    return formatTokenValue(this.Amount, this.TokenDecimal)
  }

  /** In a multisig account the server tells of the execution. The order must keep its own call and nonce. */
  protected override changedBy(info: Source<ActionTxRecord>): Source<ActionTxRecord> {
    const { Nonce: _nonce, ContractData: _data, ...changed } = super.changedBy(info)
    return changed
  }

  protected override get store() {
    return this.Coin?.AdminActionTxDBMgr ?? null
  }
}

const NKSTV2ActionTypes = new Map<string, ActionClass>()

export interface nstAdminAction extends Fields {}

/** One call that a role makes of its token's contract, followed from its making to its confirmation. */
export abstract class nstAdminAction extends StoredModel<ActionRecord> {
  static registerActionType({ type, actionClass }: { readonly type: string; readonly actionClass: ActionClass }): void {
    if (!NKSTV2ActionTypes.has(type)) NKSTV2ActionTypes.set(type, actionClass)
  }
  static actionClassOfType(type: string): ActionClass | null {
    return NKSTV2ActionTypes.get(type) ?? null
  }

  declare ActionID: string
  declare BelongToAdmin: nstAdmin
  declare ContractAddress: string | null
  declare Stage: (typeof stages)[keyof typeof stages]
  declare CreateTime: number
  /** What it waits for, while the network doesn't know that. Never stored. */
  declare lostTx: nstAdminActionTx | null
  /** The same of a shared account's action, whose order then sends the call again. */
  declare isExecLost: boolean
  // Transaction and order are built from their stored keys on first use
  declare private keys: Pick<ActionRecord, 'ActionTx' | 'ActionTxSigOrder'>
  declare private transaction: nstAdminActionTx | null
  declare private order: Order | null

  protected abstract get row(): ActionRow
  private get storedFields(): readonly (keyof Fields)[] {
    return this.row.stored ?? this.row.call ?? []
  }

  protected override setDefaults(): void {
    Object.assign(this, { ActionID: Tools.genUUID(64), CreateTime: Date.now(), Stage: stages.Initialization, keys: {} })
    this.ContractAddress = this.transaction = this.order = this.lostTx = null
    this.isExecLost = false
    this.Role = this.ChangeToAddress = this.Delay = this.Schedule = null
    this.ToAddress = this.AimAddress = this.Amount = this.SetFrozenState = null
  }
  /** `ActionData` is a record from a role's factory, or its JSON text from the store. */
  override initWithSourceData(source: Source): void {
    take(this as nstAdminAction, source, 'BelongToAdmin', 'ContractAddress', 'ActionID', 'Stage', 'CreateTime')
    take(this.keys, source, 'ActionTx', 'ActionTxSigOrder')
    const { ActionData: data } = source
    take(this as Fields, Object(typeof data === 'string' ? Tools.JSONParse(data) : data), ...this.storedFields)
  }

  get ActionType(): string {
    return this.row.tag
  }
  get BelongToToken(): NorvikStableTokenV2 {
    return this.BelongToAdmin.BelongToToken
  }
  get BelongToWallet(): WalletAccount | null {
    return this.BelongToToken.BelongToWallet
  }

  // For screens and signing requests

  get ShowChangeToAddress(): string {
    return this.ChangeToAddress ? this.BelongToToken.toHumanAddress(this.ChangeToAddress) : ''
  }
  get ShowToAddress(): string {
    return this.ToAddress ? this.BelongToToken.toHumanAddress(this.ToAddress) : ''
  }
  /** Of a request to change the admin, and of its cancellation. */
  get isRenounceAdminAction(): boolean {
    return Tools.isSameAddress(this.ChangeToAddress, ZERO_ADDRESS)
  }
  actionInfoForMultisigQRCode(): ActionRequest {
    const { BelongToToken: token, ActionType } = this
    const fields = (this.row.request ?? []).map((field) =>
      field === 'Amount'
        ? { Amount: token.formatValue(this.Amount).defaultUnit, Symbol: token.Symbol }
        : { [field.endsWith('Address') ? 'AimAddress' : field]: this[field] },
    )
    return Object.assign({ Admin: this.BelongToAdmin.AdminRoleTag, ActionType }, ...fields)
  }

  // The transaction

  /** Null when the contract could not take the action's data. */
  createActionTx(params: ActionTxParams = {}): nstAdminActionTx | null {
    const { BelongToToken: token, ContractAddress, SetFrozenState } = this
    const { method, call = [] } = this.row
    const values = call.map((field) =>
      field === 'SetFrozenState' ? SetFrozenState && frozenCodes[SetFrozenState] : this[field],
    )
    try {
      const inputData = params.inputData ?? BlockchainTools.encodeAbiMethodData(token.ContractABI, method, values)
      if (!inputData || !ContractAddress) return null
      const transaction = token.createNewAdminActionTransaction(ContractAddress, { ...params, inputData })
      return transaction && Object.assign(transaction, { hasAmount: this.Amount !== null })
    } catch (error) {
      console.log(`${method} cannot be encoded: `, error)
      return null
    }
  }

  get ActionTx(): nstAdminActionTx | null {
    const key = this.transaction ? null : this.keys.ActionTx
    const stored = key && this.BelongToToken.newAdminActionTx({})
    if (stored && stored.loadFromDataBase(key)) this.transaction = stored
    return this.transaction
  }
  /** It is stored once it has a hash. */
  set ActionTx(transaction: nstAdminActionTx | null) {
    this.transaction = transaction ?? this.transaction
    if (!transaction?.DBKey) return
    transaction.saveToDataBase()
    this.updatePureProperty({ ActionTx: transaction.DBKey })
  }

  /** Sends the signed `ActionTx`. The role lists the action from then on, unless the network refuses it. */
  async send(options?: Omit<SendOptions, 'journal'>): Promise<SendReply> {
    const { ActionTx: transaction, BelongToAdmin: role } = this
    if (!transaction) throw new Error('The action has no transaction')
    const journal: Journal = {
      has: () => role.isActionHadInList(role.Actions, this),
      add: () => transaction.saveToDataBase() && this.enter(stages.SendActionTx),
      remove: () => {
        this.Stage = stages.Initialization
        this.discard()
      },
    }
    return sendPayment(transaction, { ...options, journal })
  }
  private enter(stage: nstAdminAction['Stage']): boolean {
    this.Stage = stage
    this.lostTx = null
    const isSaved = this.saveToDataBase()
    this.BelongToAdmin.pushAction(this)
    return isSaved
  }
  /** Out of the role's list and the stores. */
  discard(): void {
    this.BelongToAdmin.popAction(this)
    this.removeFromDataBase()
  }

  /** It waits for signatures or for its block. */
  get isOpen(): boolean {
    return this.Stage === stages.WaitingSignTx || this.Stage === stages.SendActionTx
  }
  /** Asks after the transaction of an action that was sent, and ends the action once that is settled. */
  async updateActionState(): Promise<this> {
    await this.catchUpWithOrder()
    if (this.Stage !== stages.SendActionTx) return this
    if (!this.ActionTx) throw new Error('The action has no transaction')
    if (this.ActionTxSigOrder) await this.followOrder(this.ActionTx, this.ActionTxSigOrder)
    else {
      await unlessRefused(this.ActionTx.updateTransactionInfo())
      this.lostTx = this.ActionTx.state === 'dropped' ? this.ActionTx : null
    }
    if (!this.ActionTx.isDecided) return this
    this.Stage = this.ActionTx.isAccepted ? stages.ActionTxConfirmed : stages.ActionTxContractFail
    this.BelongToToken.expectNewBalance()
    this.saveToDataBase()
    return this
  }

  // In a multisig account the transaction waits in an order for the partners' signatures

  private get account(): MultisigAccount | null {
    return this.BelongToWallet?.isMultisigAccount ? (this.BelongToWallet as MultisigAccount) : null
  }
  get isMultisigAccountAction(): boolean {
    return !!this.account
  }
  get isMultisigActionExecuted(): boolean {
    return !!this.ActionTxSigOrder?.ExecTransaction
  }

  get ActionTxSigOrder(): Order | null {
    const key = this.order ? null : this.keys.ActionTxSigOrder
    const record = key && this.ActionTx && this.account?.MultisigTxOrderDBMgr.get(key)
    if (record) this.order = this.account!.newMultisigTxOrderWithInfo({ ...record, Transaction: this.ActionTx })
    return this.order
  }
  set ActionTxSigOrder(order: Order | null) {
    if (!order) return
    this.order = order
    order.saveToDataBase()
    this.updatePureProperty({ ActionTxSigOrder: order.DBKey })
  }

  /**
   * Makes the order of `ActionTx`, which goes by the hash to sign until it is carried out. The account needs no coins:
   * a partner's wallet pays. The same call at the same nonce is one order, so this may resolve with an earlier action.
   */
  async placeOrder(): Promise<nstAdminAction> {
    const { account, ActionTx: transaction } = this
    if (!account || !transaction) throw new Error('The action has no transaction')
    await transaction.checkBeforeSigning()
    transaction.Nonce = Math.max(transaction.Nonce, await this.BelongToToken.updateNonce())
    const order = account.createNewTransactionOrder(transaction, ACTION_ORDER_TAG)
    const hash = await order.getSignHashFromContract()
    const earlier = this.BelongToAdmin.Actions.find((other) => other.ActionTxSigOrder?.TransactionHashToSign === hash)
    if (earlier) return earlier
    this.keepUnder(hash, order)
    this.enter(stages.WaitingSignTx)
    await StoreMgr.flushed()
    return this
  }
  /** A partner has sent the transaction that carries the order out. */
  hadSendExecTransaction(hash: string): void {
    this.keepUnder(hash, this.ActionTxSigOrder)
    this.enter(stages.SendActionTx)
    sendAppEvent(APP_EVENT.NKSTV2TokenAdminActionSendTx, this)
  }
  /** The order keeps its execution before the broadcast: the app may have ended before the action heard of it. */
  private async catchUpWithOrder(): Promise<void> {
    if (this.Stage === stages.ActionTxConfirmed) return
    const exec = this.ActionTxSigOrder?.ExecTransaction
    const isNews = () => !!exec && exec.Hash !== this.ActionTx?.Hash
    if (isNews() && isKnown(await lookUp(exec!)) && isNews()) this.hadSendExecTransaction(exec!.Hash)
  }
  /** The signed call is the order's. That the chain doesn't list it is no failure: the order has a next step. */
  private async followOrder(transaction: nstAdminActionTx, order: Order): Promise<void> {
    this.isExecLost = await order.askIfExecLost()
    await unlessRefused(transaction.updateTransactionInfo())
  }
  /** As a new transaction: what the chain said of an execution that failed must not pass for the next one's. */
  private keepUnder(hash: string, order: Order | null): void {
    const { ActionTx: before } = this
    // Read back from the store, a holder's burn has the class of the supply admin's
    const transaction =
      before && this.createActionTx({ nonce: before.Nonce, inputData: before.ContractData ?? undefined })
    if (!before || !transaction || !order) throw new Error('The action has no order')
    if (before.DBKey) before.removeFromDataBase()
    transaction.Hash = hash
    this.ActionTx = order.Transaction = transaction
    this.ActionTxSigOrder = order
  }

  // The record

  actionDataForDB(): string {
    return JSON.stringify(Object.fromEntries(this.storedFields.map((field) => [field, this[field]])))
  }
  override get DBKey(): string {
    return this.ActionID
  }
  protected override get store() {
    return this.BelongToToken.AdminActionDBMgr
  }
  protected override record(): ActionRecord | null {
    const { ActionID, ActionType, CreateTime, ContractAddress, Stage, keys } = this
    if (!ContractAddress) return null
    const ActionTx = this.transaction?.DBKey ?? keys.ActionTx
    const ActionTxSigOrder = this.order?.DBKey ?? keys.ActionTxSigOrder
    const ActionData = this.actionDataForDB()
    return { ActionID, ActionType, CreateTime, ContractAddress, Stage, ActionData, ActionTx, ActionTxSigOrder }
  }
  override removeFromDataBase(): boolean {
    const { ActionTx, ActionTxSigOrder } = this
    ActionTx?.removeFromDataBase()
    ActionTxSigOrder?.removeFromDataBase()
    return super.removeFromDataBase()
  }
}
