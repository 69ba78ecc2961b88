import { APP_EVENT, sendAppEvent } from '@core/events'
import { Tools } from '@core/tools'
import type { NewRecord } from '@store/storeMgr'
import { type Source, StoredModel } from '../../../model'
import type { WalletAccount } from '../../../wallet/WalletAccount'
import { type ActionClass, type ActionData, nstAdminAction } from './action'
import * as actions from './actions'
import {
  type FrozenState,
  NKSTV2_FROZEN_ADMIN_ROLE,
  NKSTV2_OWNER_ROLE,
  NKSTV2_SUPPLY_ADMIN_ROLE,
  ZERO_ADDRESS,
} from './contract'
import type { NorvikStableTokenV2 } from './token'

export type RoleRecord = NewRecord<'EthTestSTV2AdminMgr'>

export const tNKSTV2AdminRole = {
  ContractOwner: 'NKSTV2AdminRole_ContractOwner',
  Supply: 'NKSTV2AdminRole_SupplyAdmin',
  Frozen: 'NKSTV2AdminRole_FrozenAdmin',
  Holder: 'NKSTV2AdminRole_TokenHolder',
} as const
export type RoleTag = (typeof tNKSTV2AdminRole)[keyof typeof tNKSTV2AdminRole]

interface Role {
  readonly tag: RoleTag
  readonly contractCode: string | null
  readonly keyEnding: string
}
type Action = nstAdminAction | null

/**
 * One role of a token as its holder sees it: who has it, who is to get it, and what the holder has done in it.
 * Factories take amounts in the smallest unit, and give null where the holder may not run the action.
 */
export abstract class nstAdmin extends StoredModel<RoleRecord> {
  /** In seconds. */
  static readonly Default_Change_Admin_Delay = 86_400

  declare BelongToToken: NorvikStableTokenV2
  /** Null until `checkAdminRoleData` has read them. A pending zero address with a schedule is a renounce. */
  declare AdminAddress: string | null
  declare PendingAdminAddress: string | null
  /** From when the pending change may be confirmed, in seconds; 0 without one. */
  declare PendingSchedule: number | null
  /** Newest first, built on first use. */
  declare private actions: readonly nstAdminAction[] | null

  protected abstract get role(): Role

  protected override setDefaults(): void {
    this.AdminAddress = this.PendingAdminAddress = this.PendingSchedule = this.actions = null
  }
  override initWithSourceData({ BelongToToken }: Source): void {
    this.BelongToToken = BelongToToken as NorvikStableTokenV2
  }

  get AdminRoleTag(): RoleTag {
    return this.role.tag
  }
  get AdminRoleAbiCode(): string | null {
    return this.role.contractCode
  }
  get AdminID(): string | null {
    const { WalletID, ContractAddress, Address } = this.BelongToToken
    return WalletID && ContractAddress
      ? Tools.toHash(`${WalletID}-${ContractAddress}-${Address}`) + this.role.keyEnding
      : null
  }
  get BelongToWallet(): WalletAccount | null {
    return this.BelongToToken.BelongToWallet
  }
  get HolderAddress(): string | null {
    return this.BelongToToken.Address
  }
  get ContractAddress(): string | null {
    return this.BelongToToken.ContractAddress
  }
  get ZeroAddress(): string {
    return ZERO_ADDRESS
  }

  async checkAdminRoleData(): Promise<this> {
    const outputs = await this.BelongToToken.askContract('getRoleData', this.AdminRoleAbiCode)
    if (outputs.length !== 3) throw new Error('get invalid role data')
    const [admin, pending, schedule] = outputs.map(String) as [string, string, string]
    this.AdminAddress = this.BelongToToken.toMachineAddress(admin)
    this.PendingAdminAddress = this.BelongToToken.toMachineAddress(pending)
    this.PendingSchedule = Number(schedule)
    return this
  }
  get holderIsAdmin(): boolean {
    return Tools.isSameAddress(this.AdminAddress, this.HolderAddress)
  }
  /** As last read, also before this start. What the role allows goes by `holderIsAdmin` alone. */
  get holderWasAdmin(): boolean {
    return Tools.isSameAddress(this.AdminAddress ?? this.stored?.AdminAddress, this.HolderAddress)
  }
  get holderIsPendingAdmin(): boolean {
    return Tools.isSameAddress(this.PendingAdminAddress, this.HolderAddress)
  }
  get isAdminHadRenounced(): boolean {
    return Tools.isSameAddress(this.AdminAddress, ZERO_ADDRESS)
  }

  /** A renounce counts too. */
  get hasPendingChange(): boolean {
    return !!this.PendingAdminAddress && !!this.PendingSchedule
  }
  get isRenouncePending(): boolean {
    return this.hasPendingChange && this.PendingAdminAddress === ZERO_ADDRESS
  }
  /** By the phone's clock; the contract goes by that of its block. */
  get isPendingChangeDue(): boolean {
    return this.hasPendingChange && Date.now() / 1000 >= this.PendingSchedule!
  }

  // New actions

  protected newAction(Class: ActionClass, ActionData: ActionData = {}, isAllowed = this.holderIsAdmin): Action {
    return isAllowed ? new Class({ BelongToAdmin: this, ContractAddress: this.ContractAddress, ActionData }) : null
  }
  private get pendingChange(): ActionData {
    return { Role: this.AdminRoleAbiCode, ChangeToAddress: this.PendingAdminAddress, Schedule: this.PendingSchedule }
  }
  requestChangeAdminAction(ChangeToAddress: string, Delay: number = nstAdmin.Default_Change_Admin_Delay): Action {
    return this.newAction(actions.nstRequestChangeAdminAction, { Role: this.AdminRoleAbiCode, ChangeToAddress, Delay })
  }
  requestRenounceAdminAction(delay?: number): Action {
    return this.requestChangeAdminAction(ZERO_ADDRESS, delay)
  }
  acceptChangeAdminAction(): Action {
    return this.newAction(actions.nstAcceptChangeAdminAction, this.pendingChange, this.holderIsPendingAdmin)
  }
  cancelChangeAdminRequestAction(): Action {
    const isAllowed = !!this.PendingAdminAddress && (this.holderIsAdmin || this.holderIsPendingAdmin)
    return this.newAction(actions.nstCancelChangeAdminRequestAction, this.pendingChange, isAllowed)
  }
  acceptRenounceAdminAction(): Action {
    return this.newAction(actions.nstAcceptRenounceAdminAction, this.pendingChange)
  }

  // The list of actions

  get Actions(): readonly nstAdminAction[] {
    return (this.actions ??= this.initActionListWithKeyList(
      Tools.JSONParse<string[]>(this.stored?.ActionKeyList) ?? [],
    ))
  }
  initActionListWithKeyList(keys: readonly string[]): nstAdminAction[] {
    return keys.flatMap((key) => {
      const record = this.BelongToToken.AdminActionDBMgr.get(key)
      const Class = record && nstAdminAction.actionClassOfType(record.ActionType)
      return Class ? [new Class({ BelongToAdmin: this, ...record })] : []
    })
  }
  isActionHadInList(list: readonly nstAdminAction[], action: nstAdminAction): boolean {
    return list.some(({ ActionID }) => ActionID === action.ActionID)
  }
  pushAction(action: Action): void {
    if (!action || this.isActionHadInList(this.Actions, action)) return
    this.keepActions([action, ...this.Actions])
    sendAppEvent(APP_EVENT.NKSTV2TokenAdminDidNewAction, action)
  }
  /** Leaves the action's own records. The event is sent also when it wasn't listed. */
  popAction(action: Action): void {
    if (!action) return
    this.keepActions(this.Actions.filter(({ ActionID }) => ActionID !== action.ActionID))
    sendAppEvent(APP_EVENT.NKSTV2TokenAdminRemoveAction, action)
  }
  private keepActions(list: readonly nstAdminAction[]): void {
    this.actions = list
    if (this.stored) this.updatePureProperty({ ActionKeyList: this.actionKeyList })
    else this.saveToDataBase()
  }

  // The record

  override get DBKey(): string | null {
    return this.AdminID
  }
  protected override get store() {
    return this.BelongToToken.AdminDBMgr
  }
  private get stored(): RoleRecord | null {
    return this.AdminID ? this.store.get(this.AdminID) : null
  }
  private get actionKeyList(): string {
    return this.actions
      ? JSON.stringify(this.actions.map(({ ActionID }) => ActionID))
      : (this.stored?.ActionKeyList ?? '[]')
  }
  protected override record(): RoleRecord | null {
    const { AdminID, AdminAddress, actionKeyList: ActionKeyList } = this
    return AdminID && AdminAddress ? { AdminID, AdminAddress, ActionKeyList, AdminData: '{}' } : null
  }
  override removeFromDataBase(): boolean {
    for (const action of this.Actions) action.removeFromDataBase()
    this.actions = []
    return super.removeFromDataBase()
  }
}

export class nstContractOwnerAdmin extends nstAdmin {
  protected get role(): Role {
    return { tag: tNKSTV2AdminRole.ContractOwner, contractCode: NKSTV2_OWNER_ROLE, keyEnding: '-OwnerAdm' }
  }
  pauseContractAction(): Action {
    return this.newAction(actions.nstPauseContractAction)
  }
  resumeContractAction(): Action {
    return this.newAction(actions.nstResumeContractAction)
  }
  /** Out of what the contract's own address holds. */
  sendTokenTo(ToAddress: string, Amount: string): Action {
    return this.newAction(actions.nstSendTokenAction, { ToAddress, Amount })
  }
}

export class nstSupplyAdmin extends nstAdmin {
  protected get role(): Role {
    return { tag: tNKSTV2AdminRole.Supply, contractCode: NKSTV2_SUPPLY_ADMIN_ROLE, keyEnding: '-SupplyAdm' }
  }
  printTokenAction(ToAddress: string, Amount: string): Action {
    return this.newAction(actions.nstPrintTokenAction, { ToAddress, Amount })
  }
  burnTokenAction(Amount: string): Action {
    return this.newAction(actions.nstBurnTokenAction, { Amount })
  }
}

export class nstFrozenAdmin extends nstAdmin {
  protected get role(): Role {
    return { tag: tNKSTV2AdminRole.Frozen, contractCode: NKSTV2_FROZEN_ADMIN_ROLE, keyEnding: '-FrozenAdm' }
  }
  setFrozenAccountAction(AimAddress: string, SetFrozenState: FrozenState): Action {
    return this.newAction(actions.nstFrozenAccountAction, { AimAddress, SetFrozenState })
  }
  wipeAccountAction(AimAddress: string, Amount: string): Action {
    return this.newAction(actions.nstWipeAccountAction, { AimAddress, Amount })
  }
}

/** Every holder has it, and the contract doesn't know it. */
export class nstHolder extends nstAdmin {
  protected get role(): Role {
    return { tag: tNKSTV2AdminRole.Holder, contractCode: null, keyEnding: '-User' }
  }
  override initWithSourceData(source: Source): void {
    super.initWithSourceData(source)
    this.AdminAddress = this.HolderAddress
  }
  override async checkAdminRoleData(): Promise<this> {
    return this
  }
  burnTokenAction(Amount: string): Action {
    return this.newAction(actions.nstUserBurnTokenAction, { Amount })
  }
}
