import type { BigNumber } from '@core/bigNumber'
import { Alert, StoreMgr } from '@core/globals'
import { Tools } from '@core/tools'
import type { NewRecord } from '@store/storeMgr'
import type { OpenEnd } from '../../coin/BlockChainCoin'
import { type Source, type Store, take } from '../../model'
import type { Abi } from '../Chain'
import { method } from './abi'
import type { Actions, ActionType, NSTAdminAction, SweepSignature } from './adminAction'
import { TransferOfTokensKind } from './contractTx'
import { storeNamed } from './EvmChain'
import { NorvikDAduriRC20Token, type TokenRecord } from './rc20'
import { isPending, refreshInTurn } from './token'
import type { ContractRead } from './util'

/** Each is a field with the admin's address, and the first word of the role's action types. */
export const roles = ['ProxyAdmin', 'PrintTokenAdmin', 'SweepAccountAdmin', 'StoreAdmin'] as const
export type Role = (typeof roles)[number]
export const roleOf = (type: string): Role | undefined => roles.find((role) => type.startsWith(`${role}_`))

/** Holders know the proxy. It points to the implementation, which keeps the balances in the store. */
export type Layer = 'Proxy' | 'Implement' | 'Store'
const addresses = [...roles, 'ProxyContractAddress', 'ImplementContractAddress', 'StoreContractAddress'] as const

const read = (name: string, output = 'address') => method(name, '', output, true)
/** A change is first requested, which locks it under an id, and then confirmed by that id. */
const change = (name: string, inputs: string) => [
  method(`request${name}`, inputs, 'bytes32 lockId'),
  method(`confirm${name}`, 'bytes32 lockId', ''),
]
const custody = [read('custodian'), ...change('CustodianChange', 'address custodian')]
const StoreABI: Abi = [...custody, read('erc20Impl'), ...change('ImplChange', 'address implementation')]
const ProxyABI: Abi = [...StoreABI, read('totalSupply', 'uint256')]
const ImplementABI: Abi = [
  ...custody,
  ...change('Print', 'address receiver, uint256 value'),
  read('sweeper'),
  method('burn', 'uint256 value', 'bool'),
  method('enableSweep', 'address account, uint8 v, bytes32 r, bytes32 s, address to', ''),
]

/** Under the keys of `BlockchainDef.ContractABI`. */
export const stableTokenABIs = (chain: string): Record<string, Abi> => ({
  [`${chain}StableTokenProxyABI`]: ProxyABI,
  [`${chain}StableTokenImplementABI`]: ImplementABI,
  [`${chain}StableTokenStoreABI`]: StoreABI,
})

const keysOf = (text: unknown): string[] => (typeof text === 'string' && Tools.JSONParse<string[]>(text)) || []

/** One step of an admin action: a call of one of the three contracts, kept apart from the token's transfers. */
export class TransactionStableTokenAdminAction extends TransferOfTokensKind {
  declare Coin: NorvikStableToken | null

  protected override get store() {
    return this.Coin?.AdminActionTxDBMgr ?? null
  }
}
type ActionTx = TransactionStableTokenAdminAction

const openStages: ReadonlySet<string> = new Set(['SendApplicationTx', 'ApplicationTxConfirmed', 'SendConfirmTx'])

/**
 * Between the tokens of a chain and the general ones: what a stable token of three contracts has more.
 * A kind of token is a stable one when its chain's record names stores for its actions.
 */
export class NorvikStableToken<R extends object = TokenRecord> extends NorvikDAduriRC20Token<R> {
  /** The actions' classes stay out of the first screen's script: `adminAction.ts` puts their factory here. */
  static actionFromInfo: (info: Source) => NSTAdminAction | null = () => {
    throw new Error('Admin actions are not loaded')
  }

  declare Version: number
  /** In the smallest unit. Like the addresses below, as last read from the chain. */
  declare TokenTotalAmount: string | null
  declare ProxyContractAddress: string | null
  declare ImplementContractAddress: string | null
  declare StoreContractAddress: string | null
  declare ProxyAdmin: string | null
  declare PrintTokenAdmin: string | null
  declare SweepAccountAdmin: string | null
  declare StoreAdmin: string | null
  // Lists are newest first, and built from their keys on first use
  declare private actionKeys: Partial<Record<Role, string[]>>
  declare private actions: Partial<Record<Role, NSTAdminAction[]>>
  declare private actionTxKeys: string[]
  declare private actionTxs: ActionTx[] | null

  override get isNorvikDAduriStableToken(): boolean {
    return !!this.stores?.action
  }

  protected override setDefaults(): void {
    super.setDefaults()
    for (const field of addresses) this[field] = null
    Object.assign(this, { TokenTotalAmount: null, actionKeys: {}, actions: {}, actionTxKeys: [], actionTxs: null })
    if (this.isNorvikDAduriStableToken) this.Version = 1
  }

  override initWithSourceData(source: Source<R>): void {
    super.initWithSourceData(source)
    if (!this.isNorvikDAduriStableToken) return
    take(this as NorvikStableToken, source, 'TokenTotalAmount')
    if (source.Version) this.Version = Number(source.Version)
    for (const field of addresses) if (source[field]) this[field] = this.toMachineAddress(String(source[field]))
    for (const role of roles) this.actionKeys[role] = keysOf(source[`${role}ActionKeyList`])
    this.actionTxKeys = keysOf(source.ActionTxKeyList)
  }

  // The three contracts

  get ProxyABI(): Abi {
    return ProxyABI
  }
  get ImplementABI(): Abi {
    return ImplementABI
  }
  get StoreABI(): Abi {
    return StoreABI
  }

  override callAbiMethod(question: ContractRead): Promise<unknown[]> {
    const rpcMethod = this.isNorvikDAduriStableToken ? this.chain.rpcMethod : undefined
    return super.callAbiMethod({ rpcMethod, ...question })
  }
  private async askLayer(layer: Layer, methodName: string): Promise<string> {
    const toContractAddress = this[`${layer}ContractAddress`]
    if (!toContractAddress) throw new Error(`${layer}ContractAddress is not known`)
    const [answer] = await this.callAbiMethod({ toContractAddress, abiList: this[`${layer}ABI`], methodName })
    return String(answer)
  }
  private async readAddress(field: (typeof addresses)[number], layer: Layer, methodName: string): Promise<string> {
    return (this[field] = this.toMachineAddress(this.hexAddressToChainAddress(await this.askLayer(layer, methodName))))
  }

  async checkTotalAmount(): Promise<string> {
    return (this.TokenTotalAmount = await this.askLayer('Proxy', 'totalSupply'))
  }
  checkImplementContractAddressFromProxyLayer(): Promise<string> {
    return this.readAddress('ImplementContractAddress', 'Proxy', 'erc20Impl')
  }
  checkImplementContractAddressFromStoreLayer(): Promise<string> {
    return this.readAddress('ImplementContractAddress', 'Store', 'erc20Impl')
  }
  checkProxyAdmin(): Promise<string> {
    return this.readAddress('ProxyAdmin', 'Proxy', 'custodian')
  }
  checkPrintTokenAdmin(): Promise<string> {
    return this.readAddress('PrintTokenAdmin', 'Implement', 'custodian')
  }
  checkSweepAccountAdmin(): Promise<string> {
    return this.readAddress('SweepAccountAdmin', 'Implement', 'sweeper')
  }
  checkStoreAdmin(): Promise<string> {
    return this.readAddress('StoreAdmin', 'Store', 'custodian')
  }
  async checkStableTokenCode(): Promise<true> {
    return true
  }

  /** Reads all that the contracts say and stores it. False, with nothing stored, when the proxy points nowhere. */
  async checkLayers(onRead = () => {}): Promise<boolean> {
    await this.checkProxyAdmin().then(onRead)
    await this.checkStoreAdmin().then(onRead)
    await this.checkImplementContractAddressFromProxyLayer()
    if (!this.hasImplementation) return false
    await this.checkPrintTokenAdmin().then(onRead)
    await this.checkSweepAccountAdmin().then(onRead)
    await this.checkTotalAmount()
    return this.saveToDataBase()
  }
  get hasImplementation(): boolean {
    const address = this.ImplementContractAddress
    return !!address && !/0{40}$/.test(this.chainAddressToHexAddress(address))
  }

  // Roles

  isAdmin(role: Role): boolean {
    return Tools.isSameAddress(this.Address, this[role])
  }
  get isProxyAdmin(): boolean {
    return this.isAdmin('ProxyAdmin')
  }
  get isPrintTokenAdmin(): boolean {
    return this.isAdmin('PrintTokenAdmin')
  }
  get isSweepAccountAdmin(): boolean {
    return this.isAdmin('SweepAccountAdmin')
  }
  get isStoreAdmin(): boolean {
    return this.isAdmin('StoreAdmin')
  }

  hasActions(role: Role): boolean {
    return !!this.actionKeys[role]?.length
  }
  actionsOf(role: Role): readonly NSTAdminAction[] {
    return (this.actions[role] ??= (this.actionKeys[role] ?? []).flatMap((id) => {
      const record = this.AdminActionDBMgr?.get(id)
      return (record && NorvikStableToken.actionFromInfo({ ...record, Token: this })) ?? []
    }))
  }
  get ProxyAdminActions(): readonly NSTAdminAction[] {
    return this.actionsOf('ProxyAdmin')
  }
  get PrintTokenAdminActions(): readonly NSTAdminAction[] {
    return this.actionsOf('PrintTokenAdmin')
  }
  get SweepAccountAdminActions(): readonly NSTAdminAction[] {
    return this.actionsOf('SweepAccountAdmin')
  }
  get StoreAdminActions(): readonly NSTAdminAction[] {
    return this.actionsOf('StoreAdmin')
  }

  /** Stores the action, and lists it under its role once. */
  saveActionToList(action: NSTAdminAction | null): void {
    action?.saveToDataBase()
    const role = action && roleOf(action.ActionType)
    if (!role || this.actionsOf(role).some(({ ActionID }) => ActionID === action.ActionID)) return
    this.keepActions(role, [action, ...this.actionsOf(role)])
  }
  removeActionFromList(action: NSTAdminAction): void {
    action.removeFromDataBase()
    const role = roleOf(action.ActionType)
    if (!role) return
    const others = this.actionsOf(role).filter(({ ActionID }) => ActionID !== action.ActionID)
    this.keepActions(role, others)
  }
  private keepActions(role: Role, list: NSTAdminAction[]): void {
    this.actions[role] = list
    this.actionKeys[role] = list.map(({ ActionID }) => ActionID)
    this.saveToDataBase()
  }

  /** By their records: only for admins are the classes loaded. */
  override get openEnds(): readonly OpenEnd[] {
    const stages = Object.values(this.actionKeys)
      .flat()
      .map((id) => this.AdminActionDBMgr?.get(id)?.Stage ?? '')
    return stages.some((stage) => openStages.has(stage)) ? [...super.openEnds, 'request'] : super.openEnds
  }

  // New actions. Amounts are in the smallest unit. Null, after an alert, without the role

  private newAction<T extends ActionType>(ActionType: T, fields: Source): Actions[T] | null {
    if (this.isAdmin(roleOf(ActionType)!))
      return NorvikStableToken.actionFromInfo({ ActionType, Token: this, ...fields }) as Actions[T]
    Alert('Not Authorized', 'You are not authorized to do this action.')
    return null
  }
  proxyAdminSetImplementContractAddress(NewAddress: string) {
    return this.newAction('ProxyAdmin_SetImplement', { NewAddress })
  }
  proxyAdminChangeAdmin(ToAddress: string) {
    return this.newAction('ProxyAdmin_ChangeAdmin', { ToAddress })
  }
  printTokenAdminPrintTokenToAccount(PrintAmount = '0', ToAddress = this.Address) {
    return this.newAction('PrintTokenAdmin_PrintToken', { PrintAmount, ToAddress })
  }
  printTokenAdminBurnToken(BurnAmount = '0') {
    return this.newAction('PrintTokenAdmin_BurnToken', { BurnAmount })
  }
  printTokenAdminChangeAdmin(ToAddress: string) {
    return this.newAction('PrintTokenAdmin_ChangeAdmin', { ToAddress })
  }
  sweepAccountAdminSweepAccount(SweepAddress: string, ToAddress: string, SignResult: SweepSignature) {
    return this.newAction('SweepAccountAdmin_SweepAccount', { SweepAddress, ToAddress, SignResult })
  }
  storeAdminSetImplementContractAddress(NewAddress: string) {
    return this.newAction('StoreAdmin_SetImplement', { NewAddress })
  }
  storeAdminChangeAdmin(ToAddress: string) {
    return this.newAction('StoreAdmin_ChangeAdmin', { ToAddress })
  }

  // The transactions of actions

  /** Like a history, it can be read only once `StoreMgr.readHistories()` has settled. */
  get ActionTx(): ActionTx[] {
    return (this.actionTxs ??= this.actionTxKeys.flatMap((key) => {
      const transaction = this.newStableTokenAdminActionTx({})
      return transaction?.loadFromDataBase(key) ? [transaction] : []
    }))
  }
  set ActionTx(list: ActionTx[]) {
    this.actionTxs = list
  }
  newStableTokenAdminActionTx(info: Source | null): ActionTx | null {
    return info && this.newOfChain<ActionTx>('AdminActionTransaction', info)
  }
  /** Gas price in gwei. Null when the address or a fee is wrong. */
  createNewAdminActionTransaction(
    contract: string,
    gasPrice: BigNumber.Value,
    gasLimit: BigNumber.Value,
    data: string | null = null,
    nonce: number | null = null,
  ): ActionTx | null {
    const fields = this.newTransactionFields(contract, 0, gasPrice, gasLimit, nonce || null)
    const token = { ContractAddress: contract, TokenSymbol: this.Symbol, TokenDecimal: this.Decimal }
    return this.newStableTokenAdminActionTx(fields && { ...fields, ...token, ContractData: data })
  }
  async updateStableTokenAdminActionTransactionInfo(): Promise<void> {
    if (!this.isNorvikDAduriStableToken) return
    await StoreMgr.readHistories()
    await refreshInTurn(this.ActionTx.filter(isPending))
  }

  // The record

  get AdminActionDBMgr(): Store<NewRecord<'ESTAdminActionMgr'>> | null {
    return storeNamed(this.stores?.action)
  }
  get AdminActionTxDBMgr(): Store<NewRecord<'TransactionESTActionV2Mgr'>> | null {
    return storeNamed(this.stores?.actionTransaction)
  }

  private layerRecord() {
    const { Version, TokenTotalAmount } = this
    return { Version, TokenTotalAmount, ...Object.fromEntries(addresses.map((field) => [field, this[field]])) }
  }
  protected override record(): R | null {
    const record = super.record()
    if (!record || !this.isNorvikDAduriStableToken) return record
    const lists = roles.map((role) => [`${role}ActionKeyList`, JSON.stringify(this.actionKeys[role] ?? [])])
    const ActionTxKeyList = JSON.stringify(this.actionTxs?.flatMap(({ DBKey }) => DBKey ?? []) ?? this.actionTxKeys)
    return { ...record, ...this.layerRecord(), ...Object.fromEntries(lists), ActionTxKeyList }
  }
  protected override removeTransactions(): void {
    super.removeTransactions()
    for (const transaction of this.ActionTx) transaction.removeFromDataBase()
    for (const ActionID of Object.values(this.actionKeys).flat()) this.AdminActionDBMgr?.delete({ ActionID })
    Object.assign(this, { actionKeys: {}, actions: {}, actionTxs: [] })
  }
  override migrationInfo(): object {
    return { ...(this.isNorvikDAduriStableToken && this.layerRecord()), ...super.migrationInfo() }
  }
  override get QRCodeDescribeObj(): object {
    if (!this.isNorvikDAduriStableToken) return super.QRCodeDescribeObj
    const { ProxyContractAddress: proxyContractAddress, StoreContractAddress: storeContractAddress } = this
    return { ...super.QRCodeDescribeObj, proxyContractAddress, storeContractAddress, version: this.Version }
  }
}
