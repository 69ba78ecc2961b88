import { Check } from 'lucide-react'
import type { ReactNode } from 'react'
import { _t } from '@core/globals'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { NavBarPage } from '../../ui/BasePage'
import { PullRefresh } from '../../ui/PullRefresh'
import './exchange.css'

interface Props {
  currentWallet?: WalletAccount | null
  /** The caller judges which wallets can serve. */
  walletList?: Readonly<Record<'validWallet' | 'invalidWallet', readonly WalletAccount[]>>
  onSelectWallet?(wallet: WalletAccount): void
}

export const walletTitle = ({ Name }: WalletAccount, isValid: boolean): string =>
  isValid ? Name : `${Name} (${_t('manageWalletPage.notSupport')})`

/** Lists wallets and hands back the one that the user taps. */
export class WalletAccountSelectPage extends NavBarPage<Props> {
  onCellClicked(wallet: WalletAccount): void {
    this.runInCurrentScene(() => this.props.onSelectWallet?.(wallet))
    this.popPage()
  }

  override renderNavigationTitle(): ReactNode {
    return _t('manageWalletPage.selectWallet')
  }
  override renderPage(): ReactNode {
    const { validWallet = [], invalidWallet = [] } = this.props.walletList ?? {}
    return (
      <PullRefresh onRefresh={() => this.pause(1500)} refreshingText="updating...">
        <div className="card">
          {validWallet.map((wallet) => this.renderWallet(wallet, true))}
          {invalidWallet.map((wallet) => this.renderWallet(wallet, false))}
        </div>
      </PullRefresh>
    )
  }
  private renderWallet(wallet: WalletAccount, isValid: boolean): ReactNode {
    const isCurrent = wallet.UID === this.props.currentWallet?.UID
    return (
      <button
        key={wallet.UID}
        type="button"
        className="row account"
        aria-current={isCurrent}
        disabled={!isValid}
        onClick={() => this.onCellClicked(wallet)}
      >
        <img className="avatar" src={wallet.AvatarImage} alt="" />
        <b className="grow">{walletTitle(wallet, isValid)}</b>
        {isCurrent && <Check />}
      </button>
    )
  }
}
