/*
 * Carries an admin's change of a stable token from its creation to its settled end, and stores it
 * on the way. The factory at the end picks a class by type; the action then builds a request,
 * sends it, and waits until an update finds it settled and reads the lock id from its first event.
 * That id is the argument of the confirming transaction, which is built, sent and awaited in the
 * same way. Burns and sweeps have no request and go straight to the confirming step. The stage,
 * the two transaction keys and the lock id must change together with the token's list of
 * transactions, which the journal of a sending takes care of.
 */
import { utf8ToBytes } from '@noble/hashes/utils.js'
import type { BigNumber } from '@core/bigNumber'
import { _t, StoreMgr } from '@core/globals'
import { tags, Tools } from '@core/tools'
import type { NewRecord } from '@store/storeMgr'
import type { SendReply } from '../../coin/BlockchainTransaction'
import type { Journal } from '../../payment/journals'
import { type SendOptions, sendPayment } from '../../payment/send'
import { ContradictionError, type Source, StoredModel, take, unlessRefused } from '../../model'
import { agreeing } from '../../network/agree'
import { BlockchainTools } from '../abiTools'
import type { Abi } from '../Chain'
import type { Signature } from './codec'
import { type Layer, NorvikStableToken, type TransactionStableTokenAdminAction as ActionTx } from './stableToken'

/** Of call data: "0x" and the function's selector. */
const SELECTOR = 10
/** Without what JX puts before the 20 bytes of an address. */
const valuesOf = (data: string): string[] =>
  (data.replace(/^0x/, '').toLowerCase().match(/.{64}/g) ?? []).map((word) => word.slice(-40))

/**
 * The layer chooses the address and the interface together: "Proxy" stands for the token's
 * `ProxyContractAddress` and `ProxyABI`.
 */
interface Calls {
  readonly layer: Layer
  /** Absent where one transaction does all. */
  readonly request?: string
  readonly confirm: string
}
const setImplement = { request: 'requestImplChange', confirm: 'confirmImplChange' }
const changeAdmin = { request: 'requestCustodianChange', confirm: 'confirmCustodianChange' }
/**
 * The table steers everything below: which contract is called, by which functions, and whether
 * there is a request at all. With null, no transaction can be built.
 */
const calls = {
  ProxyAdmin_SetImplement: { layer: 'Proxy', ...setImplement },
  ProxyAdmin_ChangeAdmin: { layer: 'Proxy', ...changeAdmin },
  PrintTokenAdmin_PrintToken: { layer: 'Implement', request: 'requestPrint', confirm: 'confirmPrint' },
  PrintTokenAdmin_BurnToken: { layer: 'Implement', confirm: 'burn' },
  PrintTokenAdmin_ChangeAdmin: { layer: 'Implement', ...changeAdmin },
  SweepAccountAdmin_SweepAccount: { layer: 'Implement', confirm: 'enableSweep' },
  SweepAccountAdmin_ChangeAdmin: null, // the contract has no call for it
  StoreAdmin_SetImplement: { layer: 'Store', ...setImplement },
  StoreAdmin_ChangeAdmin: { layer: 'Store', ...changeAdmin },
} as const satisfies Record<string, Calls | null>

/**
 * The keys are written into records as `Stage`, so a renamed key would no longer match what is
 * stored. The values name texts.
 */
const stageTexts = {
  Initialization: 'stageInit',
  SendApplicationTx: 'stageSendApplicationTx',
  ApplicationTxConfirmed: 'stageApplicationTxConfirmed',
  SendConfirmTx: 'stageSendConfirmTx',
  ConfirmTxConfirmed: 'stageConfirmTxConfirmed',
  ApplicationTxContractFail: 'stageApplicationTxRunFail',
  ConfirmTxContractFail: 'stageConfirmTxRunFail',
} as const

export type ActionType = keyof typeof calls
export type Stage = keyof typeof stageTexts
export type ActionTxType = keyof typeof NSTAdminAction.ActionTxType
type ActionRecord = NewRecord<'ESTAdminActionMgr'>
/** The price is in gwei. Without a nonce, or with 0, the gas coin's is taken. */
export type Gas = [price: BigNumber.Value, limit: BigNumber.Value, nonce?: number | null]

/** One change that an admin of a stable token makes: requested in one transaction, confirmed in a second. */
export abstract class NSTAdminAction extends StoredModel<ActionRecord> {
  static readonly Type = tags(...(Object.keys(calls) as ActionType[]))
  static readonly Stage = tags(...(Object.keys(stageTexts) as Stage[]))
  static readonly ActionTxType = tags('ActionTxType_Application', 'ActionTxType_Confirm')

  /**
   * `declare` emits no field, so this class's own initialisation can't overwrite what a parent
   * constructor has put here.
   */
  declare ActionID: string
  declare ActionType: ActionType
  declare CreateTime: number
  /** The contract that its transactions call. */
  declare ContractAddress: string | null
  /**
   * The token itself; the record holds just its key.
   */
  declare Token: NorvikStableToken
  declare Stage: Stage
  declare ApplicationTxKey: string | null
  declare ApplicationLockedID: string | null
  declare ConfirmTxKey: string | null
  /** What it waits for, while the network doesn't know that. Never stored. */
  declare lostTx: ActionTx | null

  protected override setDefaults(): void {
    Object.assign(this, { ActionID: Tools.genUUID(64), CreateTime: Date.now(), Stage: 'Initialization' })
    this.ContractAddress = this.ApplicationTxKey = this.ApplicationLockedID = this.ConfirmTxKey = this.lostTx = null
  }
  override initWithSourceData(source: Source): void {
    take(this as NSTAdminAction, source, 'ActionID', 'ActionType', 'CreateTime', 'ContractAddress', 'Token', 'Stage')
    take(this as NSTAdminAction, source, 'ApplicationTxKey', 'ApplicationLockedID', 'ConfirmTxKey')
    // Needs `ActionType` and `Token` from above. An address in the source wins over the token's
    // present one, so a stored action stays with the contract it was made for.
    this.ContractAddress ??= this.calls && this.Token[`${this.calls.layer}ContractAddress`]
    // Parameters are looked for twice: a creator gives them beside the other fields, a record has
    // them inside `ActionData`. Either pass may find nothing and must then leave the fields alone.
    this.takeParameters(source)
    this.actionDataFromDB(source.ActionData)
  }

  // What each class adds

  /** From a creator's arguments or from `ActionData`; what is absent stays. */
  protected abstract takeParameters(source: Source): void
  /** As `ActionData` holds them. */
  protected abstract get parameters(): object
  /** Those of the request, or of the one call. */
  protected abstract get callArguments(): readonly (string | undefined)[]

  /**
   * Undefined for an absent address lets the callers keep the one they have by `??`.
   */
  protected takeAddress(value: unknown): string | undefined {
    return value ? this.Token.toMachineAddress(String(value)) : undefined
  }
  protected showAddress(address: string | undefined): string {
    return address ? this.Token.toHumanAddress(address) : ''
  }
  actionDataForDB(): string {
    return JSON.stringify(this.parameters)
  }
  /**
   * A creator's arguments may lack this text; then nothing more is taken.
   */
  actionDataFromDB(text: unknown): void {
    const stored = typeof text === 'string' && Tools.JSONParse<Source>(text)
    if (stored) this.takeParameters(stored)
  }

  // Transactions

  private get calls(): Calls | null {
    return calls[this.ActionType]
  }
  /**
   * Null for a type whose row in `calls` is null, which in turn makes `entry` and `createTx` give
   * null.
   */
  contractABIForActionType(type: ActionType): Abi | null {
    const layer = calls[type]?.layer
    return layer ? this.Token[`${layer}ABI`] : null
  }
  /**
   * A burn has no name for a request, so the answer is null and no application transaction comes
   * of it.
   */
  private entry(name: string | undefined) {
    const abi = this.contractABIForActionType(this.ActionType)
    return abi && name ? BlockchainTools.abiFromListWithName(abi, name) : null
  }
  private createTx(name: string | undefined, values: readonly unknown[], [price, limit, nonce]: Gas): ActionTx | null {
    const entry = this.entry(name)
    // One missing value stops the transaction. This also keeps a confirmation from being built
    // before the lock id is known, since its single argument is then null.
    if (!entry || !this.ContractAddress || !values.every(Boolean)) return null
    try {
      // The coder is the token's own, as a chain may code calls differently. A value that it
      // refuses throws, which ends as null for the caller.
      const data = this.Token.AbiLib.encodeMethod(entry, values)
      return this.Token.createNewAdminActionTransaction(this.ContractAddress, price, limit, data, nonce)
    } catch (error) {
      console.log(`${name} cannot be encoded: `, error)
      return null
    }
  }
  createNewApplicationTx(...gas: Gas): ActionTx | null {
    return this.createTx(this.calls?.request, this.callArguments, gas)
  }
  /** Of a burn or a sweep, which have no application, this is the one transaction. */
  createNewConfirmTx(...gas: Gas): ActionTx | null {
    // After a request, the lock id alone stands for the change, and the arguments aren't sent
    // again. Without one, the single call carries them itself.
    const values = this.calls?.request ? [this.ApplicationLockedID] : this.callArguments
    return this.createTx(this.calls?.confirm, values, gas)
  }

  get ApplicationTx(): ActionTx | null {
    return this.transaction(this.ApplicationTxKey)
  }
  get ConfirmTx(): ActionTx | null {
    return this.transaction(this.ConfirmTxKey)
  }
  private transaction(key: string | null): ActionTx | null {
    // Looks in the token's list, so a key whose transaction isn't there gives null as well.
    return key ? (this.Token.ActionTx.find(({ DBKey }) => DBKey === key) ?? null) : null
  }

  /** Sends a signed transaction of this action. After a refusal, action and token are as they were. */
  async send(transaction: ActionTx, type: ActionTxType, options?: Omit<SendOptions, 'journal'>): Promise<SendReply> {
    await StoreMgr.readHistories()
    return sendPayment(transaction, { ...options, journal: this.journalFor(transaction, type) })
  }
  /**
   * The steps that record a sending and take it back. They touch the transaction, the action and
   * the token, and `remove` has to undo what `add` did to each.
   */
  private journalFor(transaction: ActionTx, type: ActionTxType): Journal {
    const { Token } = this
    const isConfirmation = type === 'ActionTxType_Confirm'
    const keyField = isConfirmation ? 'ConfirmTxKey' : 'ApplicationTxKey'
    // A function, so that each use looks at the list as it is at that moment.
    const has = () => !!this.transaction(transaction.DBKey)
    return {
      has,
      add: () => {
        // The transaction is stored first: if that fails, neither action nor token has changed,
        // and no stored key points to a missing record.
        if (!transaction.saveToDataBase()) return false
        this[keyField] = transaction.DBKey
        this.lostTx = null
        this.Stage = isConfirmation ? 'SendConfirmTx' : 'SendApplicationTx'
        this.saveToDataBase()
        // The newest stands first. The check keeps a second `add` from listing the transaction
        // twice.
        if (!has()) Token.ActionTx.unshift(transaction)
        Token.saveActionToList(this)
        return Token.saveToDataBase()
      },
      remove: () => {
        this[keyField] = this.lostTx = null
        // The lock id tells how far the action had come. A withdrawn confirmation goes back to
        // `ApplicationTxConfirmed`, ready for another try; a withdrawn request or burn has no lock
        // and is back at the start.
        this.Stage = this.ApplicationLockedID ? 'ApplicationTxConfirmed' : 'Initialization'
        transaction.removeFromDataBase()
        Token.ActionTx = Token.ActionTx.filter(({ DBKey }) => DBKey !== transaction.DBKey)
        // With a lock, the action has a request on the chain and must stay. Without one, nothing
        // of it has happened, so it leaves the token's list.
        if (this.ApplicationLockedID) this.saveToDataBase()
        else Token.removeActionFromList(this)
        Token.saveToDataBase()
      },
    }
  }

  // Stages

  /** Asks for the transaction that the action waits for, and moves on once that is settled. */
  async updateActionState(): Promise<this> {
    await StoreMgr.readHistories()
    // Kept for comparison after the network has answered. In the stages outside the two sending
    // ones, there is nothing to wait for.
    const { Stage } = this
    const waiting =
      Stage === 'SendApplicationTx' ? this.ApplicationTx : Stage === 'SendConfirmTx' ? this.ConfirmTx : null
    if (waiting) await unlessRefused(waiting.updateTransactionInfo())
    // Set anew on each update, so it becomes null once the transaction is no longer dropped or
    // nothing is awaited.
    this.lostTx = waiting?.state === 'dropped' ? waiting : null
    // While the answer was awaited, a sending, its withdrawal or another update may have changed
    // the stage. The newer stage then stands, and this result is dropped.
    if (!waiting || this.Stage !== Stage || !waiting.isDecided) return this
    // Where it leads: an accepted confirmation to `ConfirmTxConfirmed`, another one to
    // `ConfirmTxContractFail`, a request that wasn't accepted to `ApplicationTxContractFail`. A
    // dead confirmation with a lock id goes back a step instead, and can be sent again.
    const hasSucceeded = waiting.isAccepted
    // It never ran, so the lock of the request is still open
    if (waiting.state === 'dead' && this.ApplicationLockedID) this.Stage = 'ApplicationTxConfirmed'
    else if (Stage === 'SendConfirmTx') this.Stage = hasSucceeded ? 'ConfirmTxConfirmed' : 'ConfirmTxContractFail'
    else if (hasSucceeded) {
      // Not agreed yet means the stage stays `SendApplicationTx`, and the next update asks again.
      // A contradiction throws and leaves the stage unchanged too.
      if (!(await this.isLockAgreed(waiting))) return this
      this.onApplicationTxConfirmed()
    } else this.Stage = 'ApplicationTxContractFail'
    this.saveToDataBase()
    return this
  }

  /** The lock id stands in the first event. An answer without the list of events decides nothing. */
  onApplicationTxConfirmed(): void {
    const logs = this.ApplicationTx?.ContractRunLogs
    if (!Array.isArray(logs)) return
    // An empty list, or data that can't be decoded, gives null. The action then counts as failed,
    // since without an id nothing can be confirmed.
    this.ApplicationLockedID = this.lockIdIn(logs)
    this.Stage = this.ApplicationLockedID ? 'ApplicationTxConfirmed' : 'ApplicationTxContractFail'
  }
  /** Anybody may request a change, and the id alone decides which one is confirmed: it must be that of the admin's own. */
  private lockIdIn(logs: readonly { readonly data?: unknown }[]): string | null {
    const request = this.entry(this.calls?.request)
    const data = logs[0]?.data
    if (!request || typeof data !== 'string') return null
    const { AbiLib } = this.Token
    let id: string
    try {
      // The event's data is decoded with the outputs of the request function. This relies on the
      // data beginning as those outputs do, with the id in the place of the one named `lockId`.
      id = String(AbiLib.decodeMethod(request, data)[request.outputs.findIndex(({ name }) => name === 'lockId')])
    } catch {
      return null
    }
    // The first word is the id itself; the words behind it tell what was requested.
    const logged = valuesOf(data).slice(1)
    // This action's own request is encoded again to get its values in the same form. "0x" and the
    // 8 digits of the selector must go first, or the text would be split into words at the wrong
    // places.
    const requested = valuesOf(AbiLib.encodeMethod(request, this.callArguments).slice(SELECTOR))
    // For a print, both the address and the amount must be among the logged words. The error comes
    // before any field is set, so a foreign id is not kept.
    if (!requested.every((word) => logged.includes(word)))
      throw new ContradictionError(_t('stableTokenInfoPage.otherLock'))
    return id
  }
  /** The id stands on no screen, and a lie may fit the request. False while a server doesn't know the block yet. */
  private async isLockAgreed(request: ActionTx): Promise<boolean> {
    // Used for the servers' answers and for the request's own logs, so that both sides are
    // compared after the same checks.
    const idOf = (logs: unknown) => (Array.isArray(logs) ? this.lockIdIn(logs) : null)
    let isEarly = false
    const agreed = await agreeing(request.RunInNetwork?.eachServer ?? [], async ({ Network }) => {
      const details = await unlessRefused(request.detailsNow(Network))
      // One server that has no details, or another receipt status than the request, is enough to
      // put the decision off. Such a server is merely behind, so a differing id doesn't count as a
      // contradiction then.
      isEarly ||= details?.ReceiptStatus !== request.ReceiptStatus
      return idOf(details?.ContractRunLogs)
    })
    // A server that has lied before may tell the truth by now
    if (!isEarly && agreed?.answer !== idOf(request.ContractRunLogs))
      throw new ContradictionError(_t('stableTokenInfoPage.otherLock'))
    return !isEarly
  }

  // The record

  override get DBKey(): string {
    return this.ActionID
  }
  /**
   * Reached through the token, which therefore has to be set before the action is stored or
   * removed.
   */
  protected override get store() {
    return this.Token.AdminActionDBMgr
  }
  /**
   * Null without a contract address, as for a type without calls whose source names none.
   */
  protected override record(): ActionRecord | null {
    const { ActionID, ActionType, CreateTime, ContractAddress, Stage } = this
    const { ApplicationTxKey, ApplicationLockedID, ConfirmTxKey } = this
    if (!ContractAddress) return null
    const progress = { Stage, ApplicationTxKey, ApplicationLockedID, ConfirmTxKey }
    // What differs between the classes goes into one text, so all kinds of action fit the same
    // columns.
    const own = { Token: this.Token.DBKey, ActionData: this.actionDataForDB() }
    return { ActionID, ActionType, CreateTime, ContractAddress, ...own, ...progress }
  }
}

export class NSTAdminSetImplementAddressAction extends NSTAdminAction {
  declare NewAddress?: string

  protected takeParameters({ NewAddress }: Source): void {
    // The old address must survive a pass that finds none: a creator's `NewAddress` is set in the
    // first pass and would be lost in a second one without it.
    this.NewAddress = this.takeAddress(NewAddress) ?? this.NewAddress
  }
  /**
   * The names must be those that `takeParameters` reads, or a stored action would come back
   * without its values.
   */
  protected get parameters(): object {
    return { NewAddress: this.NewAddress }
  }
  /**
   * The order is that of the contract function's inputs, since values are matched to them by
   * position. This holds for each class below.
   */
  protected get callArguments(): (string | undefined)[] {
    return [this.NewAddress]
  }
  get ShowNewAddress(): string {
    return this.showAddress(this.NewAddress)
  }
}

/** An action in favour of an address. */
abstract class AddressedAction extends NSTAdminAction {
  declare ToAddress?: string

  protected takeParameters({ ToAddress }: Source): void {
    this.ToAddress = this.takeAddress(ToAddress) ?? this.ToAddress
  }
  get ShowToAddress(): string {
    return this.showAddress(this.ToAddress)
  }
}

export class NSTAdminChangeAdminAction extends AddressedAction {
  protected get parameters(): object {
    return { ToAddress: this.ToAddress }
  }
  protected get callArguments(): (string | undefined)[] {
    return [this.ToAddress]
  }
}

export class NSTPrintAdminPrintTokenAction extends AddressedAction {
  declare PrintAmount?: string

  protected override takeParameters(source: Source): void {
    super.takeParameters(source)
    // A creator says `PrintAmount`, while the stored text says `Amount`: "500" is saved as
    // {"Amount":"500"} and comes back through the second name.
    take(this as NSTPrintAdminPrintTokenAction, { PrintAmount: source.PrintAmount ?? source.Amount }, 'PrintAmount')
  }
  protected get parameters(): object {
    return { ToAddress: this.ToAddress, Amount: this.PrintAmount }
  }
  /**
   * The amount goes to the coder as it is, so any scaling by the token's decimals must have been
   * done before.
   */
  protected get callArguments(): (string | undefined)[] {
    return [this.ToAddress, this.PrintAmount]
  }
}

export class NSTPrintAdminBurnTokenAction extends NSTAdminAction {
  declare BurnAmount?: string

  protected takeParameters(source: Source): void {
    take(this as NSTPrintAdminBurnTokenAction, source, 'BurnAmount')
  }
  protected get parameters(): object {
    return { BurnAmount: this.BurnAmount }
  }
  protected get callArguments(): (string | undefined)[] {
    return [this.BurnAmount]
  }
  /**
   * Has to be sent as `ActionTxType_Confirm`. Sent as an application, it would be searched for a
   * lock id that a burn doesn't have, and would end as failed.
   */
  createNewBurnTx(...gas: Gas): ActionTx | null {
    return this.createNewConfirmTx(...gas)
  }
}

/** The consent of the swept account's holder: a signature of `sweepHash`, each part with "0x". */
export interface SweepSignature {
  readonly address: string
  readonly sign: string
  readonly r: string
  readonly s: string
  readonly v: string
}

export function sweepSignature(address: string, parts: Signature): SweepSignature {
  // Parts may come with or without "0x". It is taken off first, so that `sign` has one at its
  // start and none in the middle.
  const [r, s, v] = [parts.r, parts.s, parts.v].map((part) => part.replace(/^0x/i, ''))
  return { address, sign: `0x${r}${s}${v}`, r: `0x${r}`, s: `0x${s}`, v: `0x${v}` }
}

/** What a holder signs to have the account swept: the hash of holder, implementation and "sweep", as packed bytes. */
export function sweepHash(token: NorvikStableToken): string {
  // Checked before the address is used below, where the type still allows null.
  if (!token.hasImplementation) throw new Error('ImplementContractAddress is not known')
  // Brings a chain's own form of address to hexadecimal and keeps the last 40 digits, so that each
  // address gives exactly 20 bytes.
  const digits = (address: string | null) => Tools.removeHexHeader(token.chainAddressToHexAddress(address!)).slice(-40)
  // Packed means neither filling nor lengths: 20 + 20 + 5 bytes make 45. Another order or an
  // address of another size would give a hash that the holder's signature doesn't fit.
  const packed = digits(token.Address) + digits(token.ImplementContractAddress) + Tools.bytesToHex(utf8ToBytes('sweep'))
  return Tools.addHexHeader(Tools.toHash(Tools.hexToBytes(packed)))
}

export class NSTSweepAdminSweepAccountAction extends AddressedAction {
  declare SweepAddress?: string
  declare SignResult?: SweepSignature

  protected override takeParameters(source: Source): void {
    super.takeParameters(source)
    this.SweepAddress = this.takeAddress(source.SweepAddress) ?? this.SweepAddress
    take(this as NSTSweepAdminSweepAccountAction, source, 'SignResult')
  }
  /**
   * The signature is stored with the addresses, so a sweep read from its record can still be built
   * without asking the holder again.
   */
  protected get parameters(): object {
    return { SweepAddress: this.SweepAddress, ToAddress: this.ToAddress, SignResult: this.SignResult }
  }
  protected get callArguments(): (string | undefined)[] {
    const { v, r, s } = this.SignResult ?? {}
    // The contract takes v before r and s, unlike the joined `sign`. Without a signature the three
    // are undefined, and `createTx` gives null.
    return [this.SweepAddress, v, r, s, this.ToAddress]
  }
  get ShowSweepAddress(): string {
    return this.showAddress(this.SweepAddress)
  }
  /**
   * Like a burn, a sweep goes out as the confirming transaction and has no request before it.
   */
  createNewSweepTx(...gas: Gas): ActionTx | null {
    return this.createNewConfirmTx(...gas)
  }
}

/** The class of each type, and the name of its text. */
const kinds = {
  ProxyAdmin_SetImplement: [NSTAdminSetImplementAddressAction, 'proxySetImplement'],
  ProxyAdmin_ChangeAdmin: [NSTAdminChangeAdminAction, 'changeAdmin'],
  PrintTokenAdmin_PrintToken: [NSTPrintAdminPrintTokenAction, 'printToken'],
  PrintTokenAdmin_BurnToken: [NSTPrintAdminBurnTokenAction, 'burnToken'],
  PrintTokenAdmin_ChangeAdmin: [NSTAdminChangeAdminAction, 'changeAdmin'],
  SweepAccountAdmin_SweepAccount: [NSTSweepAdminSweepAccountAction, 'sweepAccount'],
  SweepAccountAdmin_ChangeAdmin: [NSTAdminChangeAdminAction, 'changeAdmin'],
  StoreAdmin_SetImplement: [NSTAdminSetImplementAddressAction, 'storeSetImplement'],
  StoreAdmin_ChangeAdmin: [NSTAdminChangeAdminAction, 'changeAdmin'],
} as const satisfies Record<ActionType, unknown>
/**
 * Gives for each type name the class of its action, so the compiler knows the fields that belong
 * to a type.
 */
export type Actions = { [T in ActionType]: InstanceType<(typeof kinds)[T][0]> }

/**
 * `hasOwn` keeps inherited names such as "toString" from being taken for a row. An absent key
 * becomes the text "undefined", which isn't in the tables either.
 */
const rowOf = <T extends object>(table: T, key: unknown): T[keyof T] | null =>
  Object.hasOwn(table, String(key)) ? table[key as keyof T] : null

export const NSTAdminActionTools = {
  /** From a record or a creator's arguments, with the token itself as `Token`. */
  actionFromInfo(info?: Source | null): NSTAdminAction | null {
    // An unknown or absent type gives null instead of an error, so callers have to check the
    // result.
    const Action = rowOf(kinds, info?.ActionType)?.[0]
    return Action ? new Action(info) : null
  },
  actionTypeToString(type: string): string {
    const name = rowOf(kinds, type)?.[1]
    return name ? _t(`stableTokenInfoPage.${name}`) : ''
  },
  // A stage that isn't in the table gives empty text, as an unknown type does above.
  actionStageToString(stage: string): string {
    const name = rowOf(stageTexts, stage)
    return name ? _t(`stableTokenInfoPage.${name}`) : ''
  },
}

// Runs when this module is loaded. The import goes from here to the token's class, which gets at
// the action classes through this property, so the module must be loaded before a token builds
// actions from records.
NorvikStableToken.actionFromInfo = NSTAdminActionTools.actionFromInfo
