import { Users } from 'lucide-react'
import { createRef, type ReactNode } from 'react'
import type { MultisigConfig } from '@app/okuwallet/baseAppConfig'
import { APP_EVENT } from '@core/events'
import { _t, RedEvave } from '@core/globals'
import { LIMIT } from '@core/spans'
import { Tools } from '@core/tools'
import type { NorvikDAduriMainToken } from '@nk/blockchain/chain/evm/coin'
import { NorvikDAduriMultisigAccount } from '@nk/blockchain/multisig/account'
import type { MultisigAccount } from '@nk/blockchain/multisig/multisigModule'
import { NavBarPage } from '../../ui/BasePage'
import { EmptyView, NotLoadedView, Toggle } from '../../ui/controls'
import { Address } from '../../ui/Address'
import { UIMgr } from '../../ui/navigation/navigation'
import { type RefreshList, RefreshListView, RefreshState } from '../../ui/lists/RefreshListView'
import { toastFailure } from './failure'
import { majorOf, Section, typeOf } from './parts'
import { CHECK_LIMIT } from './signing'

interface Found {
  readonly Config: MultisigConfig
  readonly Address: string
}
interface State {
  /** On the chain, held or not. Absent until the first search has ended; null where it has told nothing. */
  found?: readonly Found[] | null
  /** The address whose partners are being read. */
  adding: string | null
}

/** The accounts in which an address is a partner: those that the user holds, then those that only the chain knows. */
export class ManageCreatedMultisigDAduriAccountPage extends NavBarPage<{ ownerToken: NorvikDAduriMainToken }, State> {
  override state: State = { adding: null }
  private readonly module = RedEvave.Blockchain.multisigModuleOfChain(this.props.ownerToken.BelongToChain)
  private readonly Manager = this.module?.accountManager(this.props.ownerToken)
  private readonly list = createRef<RefreshList>()
  private hasBound = false

  override componentDidMount(): void {
    super.componentDidMount()
    this.addEvent(APP_EVENT.hadBindMultisigAccount, () => {
      this.hasBound = true
      this.refreshPage()
    })
    void this.load('getCreatedAccountAddressList', _t('common.refreshing'))
  }
  override pagePopBack(): void {
    if (this.hasBound) UIMgr.popTo('tabAssessmentHome')
    else super.pagePopBack()
  }

  private async load(frames: 'getCreatedAccountAddressList' | 'getMoreCreatedAccountAddressList', busy?: string) {
    try {
      const groups = this.Manager ? await this.waitFor(this.Manager[frames](), { busy, limit: LIMIT.usual }) : []
      const listed = groups.flatMap(({ config, list }) => list.map((address) => ({ Config: config, Address: address })))
      this.setState(({ found }) => {
        const before = found ?? []
        const isNew = (one: Found) => !before.some((other) => Tools.isSameAddress(other.Address, one.Address))
        return { found: [...before, ...listed.filter(isNew)] }
      })
    } catch (error) {
      this.setState(({ found }) => ({ found: found ?? null }))
      toastFailure(this, error)
    }
    this.list.current?.endRefreshing(RefreshState.Idle)
  }
  private get allAccountList(): (MultisigAccount | Found)[] {
    const { BelongToChain, Address: owner } = this.props.ownerToken
    const held = RedEvave.WalletMgr.allMultisigAccountsOfPartner({ BelongToChain, Address: owner ?? '' })
    const others = (this.state.found ?? []).map((found) => this.module?.heldAccount(found.Address) ?? found)
    return [...new Set([...held, ...others])]
  }

  async onAddAccountSwitcherToggleOn({ Config, Address: address }: Found): Promise<void> {
    this.setState({ adding: address })
    try {
      const asked = this.Manager!.getCreatedAccountDetailInfo(Config, address)
      const setting = await this.waitFor(asked, { busy: _t('common.refreshing'), limit: CHECK_LIMIT })
      const { BelongToChain } = this.props.ownerToken
      const accountInfo = { ...setting, BelongToChain, Address: address, Version: Config.Version, isConfirmed: true }
      this.pushPage('BindDAduriMultisigAccountPage', { accountInfo })
    } catch (error) {
      toastFailure(this, error)
    }
    this.setState({ adding: null })
  }

  override renderNavigationTitle(): ReactNode {
    return _t('MultisigEToken.manageCreatedAccount')
  }
  override renderPage(): ReactNode {
    const accounts = this.allAccountList
    return (
      <RefreshListView
        ref={this.list}
        data={accounts}
        keyOf={(account) => account.Address}
        header={accounts.length > 0 && <Section title={_t('MultisigEToken.hadCreatedAccount')} />}
        empty={this.renderNoAccount()}
        renderItem={(item) =>
          item instanceof NorvikDAduriMultisigAccount ? this.renderHeld(item) : this.renderFound(item)
        }
        onHeaderRefresh={() => void this.load('getCreatedAccountAddressList')}
        onFooterRefresh={() => void this.load('getMoreCreatedAccountAddressList')}
      />
    )
  }
  private renderNoAccount(): ReactNode {
    const { found } = this.state
    if (found === null) return <NotLoadedView title={_t('MultisigEToken.notLoaded')} />
    return found && <EmptyView icon={Users} title={_t('MultisigEToken.noCreatedAccount')} />
  }
  private renderHeld(account: MultisigAccount): ReactNode {
    return (
      <div className="row plain">
        <span className="grow">
          <b>
            <bdi>{account.Name}</bdi>
          </b>
          <small>{Tools.ellipsizeStrMiddle(account.Address, 12, 10)}</small>
          <small>{`${_t('MultisigEToken.type')}: ${typeOf(account)}`}</small>
        </span>
        <small>{_t('MultisigEToken.hadAddToLocal')}</small>
      </div>
    )
  }
  private renderFound(found: Found): ReactNode {
    return (
      <div className="row plain">
        <span className="grow">
          <b>{`${_t('MultisigEToken.unbindAccount')} ${majorOf(found.Config.Version)}`}</b>
          <Address text={found.Address} />
        </span>
        <Toggle
          label={`${_t('MultisigEToken.addSharedAccount')} ${found.Address}`}
          isOn={this.state.adding === found.Address}
          onSwitch={(on) => on && void this.onAddAccountSwitcherToggleOn(found)}
        />
      </div>
    )
  }
}
