import type { ReactNode } from 'react'
import { _t, RedEvave } from '@core/globals'
import { SECOND } from '@core/spans'
import { Tools } from '@core/tools'
import { DUDWallet } from '@nk/blockchain/card/DUDWallet'
import type { WalletCardCore } from '@nk/blockchain/card/reader'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { Address } from '../../ui/Address'
import { shortAddress } from '../../ui/figures'
import { PullRefresh } from '../../ui/lists/PullRefresh'
import { QRCode } from '../../ui/qr'
import { Sheet } from '../../ui/sheets'
import { AssetListCell } from '../home/AssetListCell'
import { CardScanPage } from './CardPage'
import { CardNumberLine } from './parts'
import { whyFailed } from '../../ui/whyFailed'
import './cardWallet.css'

const REFRESH_LIMIT = 17.8 * SECOND

/** Shows the coins of a card without binding it. */
export class ObserveCardWalletBalancePage extends CardScanPage {
  /** Listed while the page shows it, since coins find their servers through their wallet. It has no record. */
  private Wallet: DUDWallet | null = null

  override componentWillUnmount(): void {
    super.componentWillUnmount()
    void this.cleanWalletInfo()
  }

  async onScanZEVaduWalletButtonClicked(): Promise<void> {
    await this.cleanWalletInfo()
    this.refreshPage()
    const card = await this.readAnyWallet()
    if (!card) return
    try {
      await this.createKeystoreCardWallet(card)
      this.runDelay(() => void this.refreshCoinList(), 200)
    } catch (error) {
      await this.cleanWalletInfo()
      this.showAlert(_t('requestNFCSignPage.readCardError'), whyFailed(error), { text: 'OK' })
    }
    this.hideActivityToast()
    this.refreshPage()
  }

  /** Its id is the card's twice over: its records stay apart from those of a wallet bound from the same card. */
  private async createKeystoreCardWallet(card: WalletCardCore): Promise<void> {
    const tokens = await DUDWallet.tokenListFromCardCoreData(card)
    if (!this.didMount) return
    this.Wallet = new DUDWallet({ Name: 'My Wallet', UID: card.WalletID.repeat(2), CardID: card.CardID })
    RedEvave.WalletMgr.WalletAccounts.push(this.Wallet)
    await this.Wallet.importCoinToKeystoreCardWallet(tokens)
  }
  private async cleanWalletInfo(): Promise<void> {
    const { Wallet } = this
    this.Wallet = null
    if (Wallet) await RedEvave.WalletMgr.deleteWalletAccount(Wallet)
  }

  async refreshCoinList(): Promise<void> {
    const refresh = this.Wallet?.updateHoldingChainCoinBalance(() => this.refreshPage())
    await Tools.timeoutForPromise(Promise.resolve(refresh), REFRESH_LIMIT).catch((error: unknown) =>
      console.log('updateHoldingChainCoinBalance error: ', error),
    )
  }

  onTokenCellClicked({ ShowAddress, ShowIcon, Symbol }: BlockChainCoin): void {
    if (!ShowAddress) return
    this.showPrompt(
      <Sheet title={Symbol}>
        <div className="card-address">
          <QRCode value={ShowAddress} logo={ShowIcon ?? undefined} />
          <Address text={ShowAddress} />
        </div>
      </Sheet>,
    )
    void this.copy(ShowAddress)
  }

  override renderNavigationTitle(): ReactNode {
    return _t('observeCardWalletPage.checkCardWallet')
  }
  override navigationRightButton(): ReactNode {
    return this.Wallet && this.renderRescanButton()
  }
  override renderPage(): ReactNode {
    const { Wallet } = this
    if (!Wallet)
      return this.renderScanPrompt(_t('bindZEVaduWalletPage.scanButton'), _t('bindZEVaduWalletPage.touchToObserver'))
    return (
      <PullRefresh onRefresh={() => this.refreshCoinList()}>
        <CardNumberLine label={_t('observeCardWalletPage.cardNumber')} CardID={Wallet.CardID ?? ''} />
        <div className="card">
          {Wallet.HoldingChainCoin.map((coin) => (
            <AssetListCell
              key={coin.DBKey + coin.Symbol}
              coin={coin}
              wallet={Wallet}
              subTitle={shortAddress(coin.ShowAddress ?? '')}
              onPress={() => this.onTokenCellClicked(coin)}
            />
          ))}
        </div>
      </PullRefresh>
    )
  }
}
