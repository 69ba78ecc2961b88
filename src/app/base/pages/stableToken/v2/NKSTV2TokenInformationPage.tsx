import { ShieldCheck, TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { _t } from '@core/globals'
import { tFrozenState } from '@nk/blockchain/chain/evm/stableTokenV2/contract'
import type { NorvikStableTokenV2 } from '@nk/blockchain/chain/evm/stableTokenV2/token'
import { AdminPermissionCell } from '../cells'
import { text } from '../parts'
import { TokenInformationPage } from '../TokenInformationPage'
import { homeRoutes } from './actions'
import { NSTV2PageTools } from './NSTV2PageTools'

/** In the order in which they are read and listed, each with the name that its texts begin with. */
const rolesOf = ({ SupplyAdmin, ContractOwnerAdmin, FrozenAdmin }: NorvikStableTokenV2) =>
  [
    [SupplyAdmin, 'printAdmin'],
    [ContractOwnerAdmin, 'contractOwnerAdmin'],
    [FrozenAdmin, 'frozenAdmin'],
  ] as const

/** Adds what the contract says of the token and its holder, and the ways to the holder's roles. */
export class NKSTV2TokenInformationPage extends TokenInformationPage<{ token: NorvikStableTokenV2 }> {
  private get Token(): NorvikStableTokenV2 {
    return this.props.token
  }

  protected override async _refreshStableTokenInfo(): Promise<void> {
    const { Token } = this
    try {
      await Token.checkContractPause()
      await Token.checkTotalAmount()
      await Token.checkFrozenStatue()
      for (const [role] of rolesOf(Token)) {
        this.refreshPage()
        await role.checkAdminRoleData()
      }
    } finally {
      Token.saveToDataBase()
    }
  }

  override renderNavigationTitle(): ReactNode {
    return _t('coinInformationPage.pageTitle')
  }
  protected override renderSections(): ReactNode {
    return (
      <>
        {this.renderStatus()}
        {this._renderStableTokenAdminView()}
      </>
    )
  }
  private renderStatus(): ReactNode {
    const { isContractPaused, FrozenState } = this.Token
    const lines = [
      isContractPaused && text('contractIsPaused'),
      ...rolesOf(this.Token).map(([role, name]) => role.isAdminHadRenounced && text(`${name}HadRenounced`)),
      FrozenState !== tFrozenState.None &&
        `${NSTV2PageTools.frozenStateToString(FrozenState)}: ${text('currentUserState')}`,
    ].filter((line) => line !== false)
    if (lines.length === 0) return null
    return (
      <div className="card token-status" role="status">
        {lines.map((line) => (
          <p key={line}>
            <TriangleAlert />
            {line}
          </p>
        ))}
      </div>
    )
  }
  /** Without an answer the last one counts. A former admin keeps the way to the actions on record. */
  private _renderStableTokenAdminView(): ReactNode {
    const { Token: token } = this
    if (!['HD', 'MultisigAccount'].includes(this.props.wallet.WalletType)) return null
    const held = rolesOf(token).filter(
      ([role]) => role.holderWasAdmin || role.holderIsPendingAdmin || role.Actions.length > 0,
    )
    if (held.length === 0) return null
    return (
      <div className="card">
        {held.map(([role, name]) => (
          <AdminPermissionCell
            key={name}
            icon={ShieldCheck}
            title={text(name)}
            subTitle={text(`${name}Permission`)}
            onClicked={() => this.pushPage(homeRoutes[role.AdminRoleTag], { token })}
          />
        ))}
      </div>
    )
  }
}
