import { Button } from 'antd-mobile'
import type { ReactNode } from 'react'
import { _t, AppConfig, BlockchainDef, iOS, RedEvave } from '@core/globals'
import { SECOND } from '@core/spans'
import { Tools } from '@core/tools'
import { codeVersionOf, csWalletQRCoder } from '@coldwallet/qr/cold'
import { isV1TokenChain } from '@coldwallet/qr/coldV1'
import { obWalletQRCoder } from '@coldwallet/qr/observe'
import { imageOfChain } from '@nk/blockchain/chain/blockchainTools'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { chainTitle } from '../../ui/chainTitle'
import { BaseQRCodePage, type QRCodePageState } from '../qr/BaseQRCodePage'
import { WalletCaveat } from '../token/AddressCaveat'
import './csWallet.css'

const UPDATE_LIMIT = 16.8 * SECOND

// An offline device learns everything from codes that the phone shows. None of these pages expects an answer

export class SyncBalancePage extends BaseQRCodePage<{ Coin: BlockChainCoin }> {
  protected override encode() {
    const { Coin } = this.props
    return csWalletQRCoder.encodeCoinBalance(codeVersionOf(Coin.BelongToWallet), Coin)
  }
  override renderNavigationTitle() {
    return this.props.navTitle ?? _t('syncBalancePage.syncBalance')
  }
  protected override get message() {
    return <p>{_t('syncBalancePage.syncTitle')}</p>
  }
  protected override endPageButton() {
    return (
      <Button color="primary" onClick={() => this.popPage()}>
        {_t('syncGasPricesPage.back')}
      </Button>
    )
  }
}

export class SyncTokenPage extends BaseQRCodePage<{ Coin?: BlockChainCoin }> {
  protected override encode() {
    const { Coin } = this.props
    if (!Coin) return []
    const pages = csWalletQRCoder.addXRC20ContractToken(isV1TokenChain(Coin.BelongToChain) ? 1 : 2, Coin)
    // Only version 3 has a message for the tokens of TRON, BSC and HT
    return pages.length > 0 ? pages : csWalletQRCoder.addXRC20ContractToken(codeVersionOf(Coin.BelongToWallet), Coin)
  }
  override renderNavigationTitle() {
    return this.props.navTitle ?? _t('syncTokenInfoPage.syncToken')
  }
  protected override get message() {
    return <p>{_t('syncTokenInfoPage.syncTitle')}</p>
  }
  protected override get logo() {
    return this.props.Coin?.Icon || undefined
  }
}

export class SyncOBWalletAccountPage extends BaseQRCodePage<{ Wallet: WalletAccount }> {
  protected override encode() {
    return obWalletQRCoder.encodeWalletAccountToObserver(obWalletQRCoder.CODEC_VERSION, this.props.Wallet)
  }
  override renderNavigationTitle() {
    return this.props.navTitle ?? _t('syncWalletAccount.account')
  }
  protected override get message() {
    return (
      <>
        <WalletCaveat wallet={this.props.Wallet} />
        <p>{_t('syncWalletAccount.accountCode')}</p>
      </>
    )
  }
}

/** A code that goes out of date: a touch on it makes a new one. */
abstract class RenewedCodePage<S extends QRCodePageState = QRCodePageState> extends BaseQRCodePage<object, S> {
  protected abstract renew(): void

  protected override renderQRCodeScrollView(): ReactNode {
    return (
      <button type="button" aria-label={_t('syncGasPricesPage.touchToUpdate')} onClick={() => this.renew()}>
        {super.renderQRCodeScrollView()}
      </button>
    )
  }
}

export class SyncTimestampPage extends RenewedCodePage {
  private timestamp = 0
  private cycleTimer?: number

  override componentDidMount() {
    super.componentDidMount()
    this.renew()
  }
  protected override renew() {
    this.encodeAgain()
    this.cleanDelayTimer(this.cycleTimer)
    this.cycleTimer = this.runDelay(() => this.renew(), 1000)
  }
  protected override encode() {
    const now = new Date()
    this.timestamp = now.getTime()
    const { timeZone } = Intl.DateTimeFormat().resolvedOptions()
    return csWalletQRCoder.encodeTimeStamp(1, this.timestamp, now.getTimezoneOffset(), timeZone)
  }

  override renderNavigationTitle() {
    return _t('syncTimestampPage.timestamp')
  }
  protected override get message() {
    return <p>{`${_t('syncTimestampPage.currentTime')} ${Tools.formatTimeStampS(this.timestamp)}`}</p>
  }
}

export class SyncEthGasPage extends RenewedCodePage<QRCodePageState & { currentChain: string }> {
  override state = { qrCodeCurrentPage: 0, currentChain: BlockchainDef.CHAIN_NAME.Ethereum as string }

  private get prices() {
    return RedEvave.RecommendedGasPricesHelper.getRecommendTxFeeRateOfChain(this.state.currentChain)
  }

  override componentDidMount() {
    super.componentDidMount()
    if (this.prices) return
    console.log('Error, encode gas prices fail!!')
    this.runDelay(() => this.popPage(), 1000)
  }
  protected override encode() {
    return csWalletQRCoder.encodeRecommendedGasPrices(1, this.state.currentChain, this.prices ?? {})
  }
  protected override renew() {
    const update = RedEvave.RecommendedGasPricesHelper.updateRecommendGasPricesOfChain(this.state.currentChain)
    this.waitFor(update, {
      busy: _t('syncGasPricesPage.updating'),
      limit: UPDATE_LIMIT,
      late: () => this.encodeAgain(),
    }).then(
      () => this.encodeAgain(),
      (error: unknown) => console.log('update gas prices error: ', error),
    )
  }
  private chooseChain(currentChain: string) {
    if (currentChain === this.state.currentChain) return
    this.setState({ currentChain }, () => {
      this.encodeAgain()
      if (!this.prices) this.renew()
    })
  }

  override renderNavigationTitle() {
    return _t('syncGasPricesPage.suggestGasPrice')
  }
  override renderPage() {
    return (
      <>
        {this._renderChainSelectButtonView()}
        {super.renderPage()}
      </>
    )
  }
  private _renderChainSelectButtonView() {
    const { YChain } = BlockchainDef.CHAIN_NAME
    const chains = AppConfig.supportGasPricdAduri.filter((chain) => isV1TokenChain(chain) || chain === YChain)
    if (AppConfig.supportGasPricdAduri.length < 2) return null
    return (
      <div className="gas-chains">
        {chains.map((chain) => (
          <button
            key={chain}
            type="button"
            aria-pressed={chain === this.state.currentChain}
            onClick={() => this.chooseChain(chain)}
          >
            {chainTitle(chain)}
          </button>
        ))}
      </div>
    )
  }
  protected override get nothingToShow() {
    return _t('syncGasPricesPage.noPrices')
  }
  protected override get message() {
    const time = this.prices?.updateTime
    return (
      <>
        {!!time && <p>{`${_t('syncGasPricesPage.lastUpdateTime')} ${Tools.formatTimeStamp(time)}`}</p>}
        <small>{_t('syncGasPricesPage.touchToUpdate')}</small>
      </>
    )
  }
  protected override get logo() {
    return iOS ? imageOfChain(this.state.currentChain) : ''
  }
}
