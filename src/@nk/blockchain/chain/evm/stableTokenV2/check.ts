import { BigNumber } from '@core/bigNumber'
import { RedEvave } from '@core/globals'
import type { Source } from '../../../model'
import { type Candidate, type Checked, checkRequest, type SignRequest } from '../../../multisig/check'
import { callOf } from '../../../multisig/order'
import { registered } from '../../registry'
import { supportTokenInfo } from '../../offeredCoins'
import { createCoinWithInfo } from '../../supportedCoins'
import type { ActionRequest, nstAdminAction } from './action'
import * as actions from './actions'
import { tFrozenState, ZERO_ADDRESS } from './contract'
import { type nstAdmin, nstContractOwnerAdmin, nstFrozenAdmin, nstHolder, nstSupplyAdmin } from './roles'
import { NorvikStableTokenV2 } from './token'

/** An action as a scanned request tells it. Nothing ties that to the hash, and a member may be of any plain type. */
export type ClaimedAction = {
  readonly [Member in keyof ActionRequest | 'CreateTime']?: string | number | boolean | null
}
export interface AdminSignRequest extends SignRequest {
  readonly AdminAction: ClaimedAction
}
export interface ActionCandidate extends Candidate {
  /** Its token belongs to no wallet, and nothing of it is stored. */
  readonly action: nstAdminAction
}

/** The action that the request's hash stands for, if it is the one that the request tells of. */
export async function checkAdminAction(request: AdminSignRequest): Promise<Checked<ActionCandidate> | null> {
  const checked = await checkRequest(request, actionsLike(request.BelongToChain ?? '', request.AdminAction))
  await checked?.action.createActionTx()?.checkBeforeSigning()
  return checked
}

/** A request names neither the token nor the account. */
async function* actionsLike(chain: string, claim: ClaimedAction): AsyncGenerator<ActionCandidate> {
  for (const info of knownTokens(chain)) {
    const roleAt = async (Address: string) => {
      const token = createCoinWithInfo({ ...info, BelongToChain: chain, Address, WalletID: null })
      return token instanceof NorvikStableTokenV2 ? token.roleOfTag(claim.Admin)?.checkAdminRoleData() : null
    }
    try {
      const role = await roleAt(ZERO_ADDRESS)
      for (const account of role ? accountsIn(role) : []) {
        const action = await rebuild((await roleAt(account))!, claim)
        const transaction = action?.createActionTx()
        if (action && transaction) yield { account, call: callOf(transaction), action }
      }
    } catch (error) {
      console.log('admin action candidate error: ', error) // a token that can't be read holds up no other
    }
  }
}

/** Those that the build or the user has listed, and those that a wallet holds. */
function knownTokens(chain: string): Source[] {
  const { CurrentWallet, WalletMgr } = RedEvave
  const listed = Object.keys(registered.get(chain)?.tokens ?? {}).flatMap((Contract) =>
    supportTokenInfo(Contract, CurrentWallet).map((info) => ({ Contract, ...info })),
  )
  const held = [...WalletMgr.WalletAccounts, ...WalletMgr.MultisigAccounts]
    .flatMap(({ HoldingChainCoin }) => HoldingChainCoin)
    .filter(({ BelongToChain }) => BelongToChain === chain)
  const infos = [...held, ...listed]
    .filter(({ Version }) => Version === 2)
    .map(({ Contract, Name, Symbol, Decimal, Version, ContractAddress }) => {
      return { Contract, Name, Symbol, Decimal, Version, ContractAddress }
    })
  return [...new Map(infos.map((info) => [info.ContractAddress?.toLowerCase(), info])).values()]
}

/** Who may act in a role. The role itself knows which of them may do what. */
function accountsIn(role: nstAdmin): string[] {
  if (role instanceof nstHolder)
    return RedEvave.WalletMgr.MultisigAccounts.filter(
      ({ BelongToChain }) => BelongToChain === role.BelongToToken.BelongToChain,
    ).map(({ Address }) => Address)
  return [role.AdminAddress, role.PendingAdminAddress].flatMap((address) =>
    address && address !== ZERO_ADDRESS ? address : [],
  )
}

/** What is in no call, such as the schedule of a change, is the contract's and not the claim's. */
async function rebuild(role: nstAdmin, claim: ClaimedAction): Promise<nstAdminAction | null> {
  const { BelongToToken: token } = role
  const address = String(claim.AimAddress)
  const amount = () => BigNumber(String(claim.Amount)).shiftedBy(token.Decimal).toFixed()
  const is = ({ ActionType }: { ActionType: string }) => ActionType === claim.ActionType

  if (role instanceof nstHolder) return is(actions.nstUserBurnTokenAction) ? role.burnTokenAction(amount()) : null
  if (is(actions.nstRequestChangeAdminAction)) return role.requestChangeAdminAction(address, Number(claim.Delay ?? 0))
  if (is(actions.nstAcceptChangeAdminAction)) return role.acceptChangeAdminAction()
  if (is(actions.nstCancelChangeAdminRequestAction)) return role.cancelChangeAdminRequestAction()
  if (is(actions.nstAcceptRenounceAdminAction)) return role.acceptRenounceAdminAction()
  if (role instanceof nstContractOwnerAdmin) {
    if (is(actions.nstPauseContractAction)) return role.pauseContractAction()
    if (is(actions.nstResumeContractAction)) return role.resumeContractAction()
    if (is(actions.nstSendTokenAction)) return role.sendTokenTo(address, amount())
  }
  if (role instanceof nstSupplyAdmin) {
    if (is(actions.nstPrintTokenAction)) return role.printTokenAction(address, amount())
    if (is(actions.nstBurnTokenAction)) return role.burnTokenAction(amount())
  }
  if (role instanceof nstFrozenAdmin) {
    const state = Object.values(tFrozenState).find((one) => one === claim.SetFrozenState)
    if (is(actions.nstFrozenAccountAction)) return state ? role.setFrozenAccountAction(address, state) : null
    // Without an amount it is a wipe of everything
    if (is(actions.nstWipeAccountAction))
      return role.wipeAccountAction(
        address,
        claim.Amount ? amount() : String((await token.askContract('balanceOf', address))[0]),
      )
  }
  return null
}
