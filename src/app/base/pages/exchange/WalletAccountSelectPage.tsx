import type { ReactNode } from 'react'
import { _t } from '@core/globals'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { NavBarPage } from '../../ui/BasePage'
import { PullRefresh } from '../../ui/lists/PullRefresh'
import { WalletChoiceRow } from './WalletChoiceRow'
import './exchange.css'

interface Props {
  currentWallet?: WalletAccount | null
  /** The caller judges which wallets can serve. */
  walletList?: Readonly<Record<'validWallet' | 'invalidWallet', readonly WalletAccount[]>>
  onSelectWallet?(wallet: WalletAccount): void
}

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
      <WalletChoiceRow
        key={wallet.UID}
        {...{ wallet, isValid, isCurrent }}
        onPress={() => this.onCellClicked(wallet)}
      />
    )
  }
}
