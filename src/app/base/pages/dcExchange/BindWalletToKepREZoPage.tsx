import { Button } from 'antd-mobile'
import { Circle, CircleCheck, Wallet, X } from 'lucide-react'
import type { ReactNode } from 'react'
import { _t, RedEvave } from '@core/globals'
import { LIMIT } from '@core/spans'
import { Tools } from '@core/tools'
import type { SiteCallback } from '@function_module/dcExchange/codec'
import { KepDCExchangeMgr } from '@function_module/dcExchange/KepDCExchangeMgr'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { walletsWithChainList } from '@nk/blockchain/wallet/walletTools'
import { MainButton } from '../../ui/MainButton'
import { NavBarPage } from '../../ui/BasePage'
import { EmptyView, IconButton } from '../../ui/controls'
import { kindOfWallet } from '../home/walletEntries'
import { whyFailed } from '../../ui/whyFailed'
import './dcExchange.css'

interface CellProps {
  wallet: WalletAccount
  chains: readonly string[]
  isTicked: boolean
  onPress(wallet: WalletAccount): void
}

function WalletListCell({ wallet, chains, isTicked, onPress }: CellProps) {
  const coins = chains.flatMap((chain) => wallet.mainTokenOfChain(chain) ?? [])
  return (
    <button
      type="button"
      role="checkbox"
      aria-checked={isTicked}
      className="row site-wallet"
      onClick={() => onPress(wallet)}
    >
      <img className="avatar" src={wallet.AvatarImage} alt="" />
      <span className="grow">
        <b>
          <bdi>{wallet.Name}</bdi>
        </b>
        <small>{kindOfWallet(wallet)}</small>
      </span>
      {isTicked ? <CircleCheck /> : <Circle />}
      <span className="site-addresses">
        {coins.map(({ Symbol: symbol, ShowAddress, DBKey }) => (
          <small key={DBKey}>{`${symbol}: ${Tools.ellipsizeStrMiddle(ShowAddress ?? '', 14, 8)}`}</small>
        ))}
      </span>
    </button>
  )
}

interface Props {
  SupportChains: readonly string[]
  Feedback: SiteCallback
}
interface State {
  /** In the order in which the user ticked them. */
  ticked: readonly WalletAccount[]
}

/** Tells an exchange site the addresses of the wallets that the user chooses. */
export class BindWalletToKepREZoPage extends NavBarPage<Props, State> {
  override state: State = { ticked: [] }
  private readonly site = new KepDCExchangeMgr()
  private readonly wallets = walletsWithChainList(RedEvave.WalletMgr.WalletAccounts, this.props.SupportChains)

  private tick(wallet: WalletAccount): void {
    this.setState(({ ticked }) => ({
      ticked: ticked.includes(wallet) ? ticked.filter((other) => other !== wallet) : [...ticked, wallet],
    }))
  }

  /** Sites pay out to what they learn here, and a backup code may have brought somebody else's addresses. */
  private get caveat() {
    const coins = this.state.ticked.flatMap((wallet) =>
      this.props.SupportChains.flatMap((chain) => wallet.mainTokenOfChain(chain) ?? []),
    )
    return coins.map(({ addressCaveat }) => addressCaveat).find((caveat) => caveat && caveat !== 'testChainOnly')
  }

  /** An answer that comes after the time limit counts all the same. */
  private async bind(): Promise<void> {
    const { Feedback, SupportChains } = this.props
    this.showActivityToast(_t('DCExchange.bindingWallet'))
    const timer = this.runDelay(() => {
      this.hideActivityToast()
      this.toastMessage(_t('DCExchange.bindingWalletTimeout'), 1500)
    }, LIMIT.usual)
    try {
      await this.site.bindWalletForREZo(Feedback.Url, Feedback.OrderID, this.state.ticked, SupportChains)
      if (!this.didMount) return
      this.toastMessage(_t('DCExchange.bindingWalletSuccess'), 1500)
      this.runDelay(() => this.pagePopBack(), 1800)
    } catch (error) {
      const ok = { text: _t('common.okButton'), style: 'cancel' } as const
      if (this.didMount) this.showAlert(_t('DCExchange.bindingWalletFail'), whyFailed(error), ok)
    } finally {
      this.cleanDelayTimer(timer)
      this.hideActivityToast()
    }
  }

  override pagePopBack(): void {
    this.popToPage('tabAssessmentHome')
  }
  override renderNavigationTitle(): ReactNode {
    return _t('DCExchange.bindWallet')
  }
  override navigationLeftButton(): ReactNode {
    return <IconButton icon={X} label={_t('common.close')} onPress={() => this.pagePopBack()} />
  }
  override renderPage(): ReactNode {
    if (this.wallets.length === 0)
      return (
        <EmptyView icon={Wallet} title={_t('DCExchange.noValidWallet')}>
          <Button onClick={() => this.pagePopBack()}>{_t('DCExchange.popBackParentPage')}</Button>
        </EmptyView>
      )
    const { SupportChains, Feedback } = this.props
    return (
      <>
        <p className="card info site-head">
          {_t('DCExchange.siteLearns').replace('{}', () => new URL(Feedback.Url).host)}
        </p>
        <div className="card">
          {this.wallets.map((wallet) => (
            <WalletListCell
              key={wallet.UID}
              wallet={wallet}
              chains={SupportChains}
              isTicked={this.state.ticked.includes(wallet)}
              onPress={() => this.tick(wallet)}
            />
          ))}
        </div>
      </>
    )
  }
  override renderFoot(): ReactNode {
    if (this.wallets.length === 0) return null
    const { caveat } = this
    return (
      <MainButton
        isReady={this.state.ticked.length > 0 && !caveat}
        missing={_t(caveat ? `receiptPage.${caveat}` : 'DCExchange.chooseWallet')}
        onPress={() => void this.bind()}
      >
        {_t('DCExchange.bindWallet')}
      </MainButton>
    )
  }
}
