import { BigNumber } from '@core/bigNumber'
import type { NewRecord } from '@store/storeMgr'
import type { OpenEnd } from '../../../coin/BlockChainCoin'
import { type Source, type Store, take } from '../../../model'
import type { Abi } from '../../Chain'
import type { ValueRecord } from '../../units'
import { NorvikDAduriRC20Token } from '../rc20'
import type { TokenBalanceReply } from '../source'
import { NorvikDAduriUtil } from '../util'
import type { ActionRecord, ActionTxParams, ActionTxRecord, nstAdminActionTx } from './action'
import { frozenCodes, type FrozenState, NorvikStableTokenAbiV2, tFrozenState } from './contract'
import {
  type nstAdmin,
  nstContractOwnerAdmin,
  nstFrozenAdmin,
  nstHolder,
  nstSupplyAdmin,
  type RoleRecord,
} from './roles'

type V2Record = NewRecord<'EthTestStableTokenV2Mgr'>

/** By the member of the token, and the field of its record, that stands for each. */
const roleClasses = {
  STHolder: nstHolder,
  ContractOwnerAdmin: nstContractOwnerAdmin,
  SupplyAdmin: nstSupplyAdmin,
  FrozenAdmin: nstFrozenAdmin,
}
type RoleName = keyof typeof roleClasses
type Roles = { [Name in RoleName]: InstanceType<(typeof roleClasses)[Name]> }

/** A token whose one contract can pause all transfers and freeze addresses, and knows three admins. */
export abstract class NorvikStableTokenV2 extends NorvikDAduriRC20Token<V2Record> {
  static readonly tFrozenState = tFrozenState

  declare Version: number
  /** In the smallest unit. Like the next two, as last read from the contract. */
  declare TokenTotalAmount: string | null
  declare isContractPaused: boolean
  /** The holder's own. */
  declare FrozenState: FrozenState
  declare private heldByContract: string | null
  declare private roles: Partial<Roles>

  protected abstract override get store(): Store<V2Record>
  abstract get AdminDBMgr(): Store<RoleRecord>
  abstract get AdminActionDBMgr(): Store<ActionRecord>
  abstract get AdminActionTxDBMgr(): Store<ActionTxRecord>

  override get isNorvikDAduriStableToken() {
    return true
  }
  override get ContractABI(): Abi {
    return NorvikStableTokenAbiV2
  }

  protected override setDefaults(): void {
    super.setDefaults()
    Object.assign(this, { Version: 2, TokenTotalAmount: null, isContractPaused: false, roles: {} })
    this.heldByContract = null
    this.FrozenState = tFrozenState.None
  }
  override initWithSourceData(source: Source<V2Record>): void {
    super.initWithSourceData(source)
    take(this as NorvikStableTokenV2, source, 'TokenTotalAmount', 'isContractPaused', 'FrozenState')
  }

  // What the contract says. A failed read leaves what was known

  async askContract(methodName: string, ...values: unknown[]): Promise<unknown[]> {
    const { ContractAddress: toContractAddress, ContractABI: abiList } = this
    if (!toContractAddress) throw new Error('address is null!!')
    return this.callAbiMethod({ toContractAddress, abiList, methodName, values })
  }
  private keep(
    part: Partial<Pick<NorvikStableTokenV2, 'TokenTotalAmount' | 'isContractPaused' | 'FrozenState'>>,
  ): void {
    Object.assign(this, part)
    this.updatePureProperty(part)
  }

  async checkTotalAmount(): Promise<string> {
    const TokenTotalAmount = String((await this.askContract('totalSupply'))[0])
    this.keep({ TokenTotalAmount })
    return TokenTotalAmount
  }
  async checkContractPause(): Promise<boolean> {
    const [isPaused] = await this.askContract('paused')
    this.keep({ isContractPaused: isPaused === true })
    return this.isContractPaused
  }
  async checkFrozenStatue(address = this.Address): Promise<FrozenState> {
    const [code] = await this.askContract('frozenState', address)
    const state = Object.values(tFrozenState).find((one) => frozenCodes[one] === String(code)) ?? tFrozenState.None
    if (this.isSameAddress(address, this.Address)) this.keep({ FrozenState: state })
    return state
  }
  override async customizedInfoRefresh(): Promise<this> {
    await this.checkContractPause()
    await this.checkFrozenStatue()
    return this
  }

  /** What was paid to the contract's own address: its owner can send that on. Null until it is told, and never stored. */
  get ContractAddrBalance(): ValueRecord | null {
    return this.heldByContract === null ? null : this.formatValue(this.heldByContract)
  }
  async checkContractAddressBalance(): Promise<ValueRecord> {
    const { ContractAddress: contract, client } = this
    if (!contract) throw new Error('address is null!!')
    if (!client) throw new Error('Network === null')
    const reply = await this.ask<TokenBalanceReply>((callback) =>
      client.getContractTokenBalance(contract, contract, callback),
    )
    this.heldByContract = reply.balance
    return this.formatValue(reply.balance)
  }

  isFrozenOut(state = this.FrozenState): boolean {
    return state === tFrozenState.FrozenOut || state === tFrozenState.FrozenAll
  }
  isFrozenIn(state = this.FrozenState): boolean {
    return state === tFrozenState.FrozenIn || state === tFrozenState.FrozenAll
  }
  get canPayment(): boolean {
    return !this.isContractPaused && !this.isFrozenOut()
  }
  get canReceive(): boolean {
    return !this.isContractPaused && !this.isFrozenIn()
  }

  // Roles, each built on first use

  private role<Name extends RoleName>(name: Name): Roles[Name] {
    return (this.roles[name] ??= new roleClasses[name]({ BelongToToken: this }) as Roles[Name])
  }
  get STHolder(): nstHolder {
    return this.role('STHolder')
  }
  get ContractOwnerAdmin(): nstContractOwnerAdmin {
    return this.role('ContractOwnerAdmin')
  }
  get SupplyAdmin(): nstSupplyAdmin {
    return this.role('SupplyAdmin')
  }
  get FrozenAdmin(): nstFrozenAdmin {
    return this.role('FrozenAdmin')
  }
  roleOfTag(tag: unknown): nstAdmin | null {
    const roles = (Object.keys(roleClasses) as RoleName[]).map((name) => this.role(name))
    return roles.find(({ AdminRoleTag }) => AdminRoleTag === tag) ?? null
  }
  get isContractOwnerAdmin(): boolean {
    return this.ContractOwnerAdmin.holderIsAdmin
  }
  get isPendingContractOwnerAdmin(): boolean {
    return this.ContractOwnerAdmin.holderIsPendingAdmin
  }
  get isSupplyAdmin(): boolean {
    return this.SupplyAdmin.holderIsAdmin
  }
  get isPendingSupplyAdmin(): boolean {
    return this.SupplyAdmin.holderIsPendingAdmin
  }
  get isFrozenAdmin(): boolean {
    return this.FrozenAdmin.holderIsAdmin
  }
  get isPendingFrozenAdmin(): boolean {
    return this.FrozenAdmin.holderIsPendingAdmin
  }

  override get openEnds(): readonly OpenEnd[] {
    const roles = Object.keys(roleClasses) as RoleName[]
    const isOpen = roles.some((name) => this.role(name).Actions.some((action) => action.isOpen))
    return isOpen ? [...super.openEnds, 'request'] : super.openEnds
  }

  // The transactions of actions

  newAdminActionTx(info: Source | null): nstAdminActionTx | null {
    return info && this.newOfChain<nstAdminActionTx>('AdminActionTransactionV2', info)
  }
  /** What `params` leave out is taken by `updatePreSendInfos` before signing. */
  createNewAdminActionTransaction(contract: string, params: ActionTxParams = {}): nstAdminActionTx | null {
    if (!this.isValidatdAduriAddress(contract)) return null
    const { gasPrice, gasLimit, nonce: Nonce, inputData: ContractData } = params
    return this.newAdminActionTx({
      Time: Date.now(),
      FromAddress: this.Address,
      ToAddress: contract,
      ContractAddress: contract,
      isLocalSendTx: true,
      TokenSymbol: this.Symbol,
      TokenDecimal: this.Decimal,
      GasPrice: gasPrice ? NorvikDAduriUtil.toWei(gasPrice, 'gwei') : null,
      GasLimit: gasLimit ? BigNumber(gasLimit).toFixed() : null,
      Nonce,
      ContractData,
    })
  }

  // The record

  protected override record(): V2Record | null {
    const record = super.record()
    const { Version, TokenTotalAmount, isContractPaused, FrozenState } = this
    const roleKeys = Object.entries(this.roles).map(([name, { AdminID }]) => [name, AdminID])
    return (
      record && { ...record, Version, TokenTotalAmount, isContractPaused, FrozenState, ...Object.fromEntries(roleKeys) }
    )
  }
  override saveToDataBase(): boolean {
    for (const role of Object.values(this.roles)) if (role.AdminAddress) role.saveToDataBase()
    return super.saveToDataBase()
  }
  override removeFromDataBase(): boolean {
    for (const name of Object.keys(roleClasses) as RoleName[]) this.role(name).removeFromDataBase()
    return super.removeFromDataBase()
  }
  override migrationInfo(): object {
    return { Version: this.Version, TokenTotalAmount: this.TokenTotalAmount, ...super.migrationInfo() }
  }
  override get QRCodeDescribeObj(): object {
    return { ...super.QRCodeDescribeObj, version: this.Version }
  }
}
