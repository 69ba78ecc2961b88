import { Coins, Copy, Ellipsis, Eye, EyeOff, Menu, Plus, QrCode, ScanLine, Settings, WalletMinimal } from 'lucide-react'
import { createRef, lazy, startTransition, Suspense, type ReactNode } from 'react'
import { APP_EVENT } from '@core/events'
import { _t, AppConfig, AppSetting, RedEvave } from '@core/globals'
import { LIMIT, SECOND } from '@core/spans'
import { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { type AppState, NavBarPage, SOON } from '../../ui/BasePage'
import { Amount, cardNumber } from '../../ui/figures'
import { UIMgr } from '../../ui/navigation/navigation'
import { PinCodeView, type PinCodePad } from '../../ui/PinCodeView'
import { EmptyView, IconButton } from '../../ui/plainControls'
import { CustomizeActionSheetPrompt } from '../../ui/sheets'
import { checkPin } from '../walletManagement/pinCheck'
import { HIDDEN, totalValueText } from './amounts'
import { AssetList } from './AssetList'
import { AssetListCell } from './AssetListCell'
import { coinRoute } from './coinRoute'
import { lockedInFront } from './PageLock'
import { setUnlocked, whenUnlocked } from './pinLock'
import type { PopReturn } from '../../ui/navigation/popReturn'
import { kindOfWallet, walletEntries } from './walletEntries'
import './assetList.css'

const qr = () => import('./qrDispatch') // not needed before a code is scanned

interface State {
  /** The wallet's PIN was given, or it has none. */
  unlockPinCode: boolean
  showBalance: boolean
  /** Some amounts are missing, or those of an earlier time. */
  isOutdated?: boolean
}

const managePages = {
  HD: 'ManageHDWalletCoinPage',
  Cold: 'ManageCSWalletCoinPage',
  DUD: 'ManageCSWalletCoinPage',
  OB: 'ManageOBWalletCoinPage',
  MultisigAccount: 'ManageMultisigWalletCoinPage',
} as const
const REFRESH_LIMIT = 17.8 * SECOND

const ZeroFilter = lazy(() => import('./ZeroFilter').then((m) => ({ default: m.ZeroFilter })))

/** The usual kind needs no word. */
const titleOf = ({ WalletType, Name, NameForTitle }: WalletAccount) => (WalletType === 'HD' ? Name : NameForTitle)

/** What the user most likely taps next. */
function loadCoinHomes(wallet: WalletAccount) {
  const homes = new Set(wallet.HoldingChainCoin.slice(0, 50).map((coin) => coinRoute(wallet, coin)))
  for (const home of homes) UIMgr.load(home).catch(() => {}) // tried again when it is opened
}

/** The current wallet: what it holds, behind its PIN; and where scanned codes lead on. */
export class WalletAccountHomePage extends NavBarPage<Partial<PopReturn>, State> {
  override state: State = this.stateFor(this.Account)
  protected PinCodeView = createRef<PinCodePad>()
  /** Whose PIN was asked for last. */
  private checkedWallet: string | null = null
  private isRedrawDue = false

  get Account(): WalletAccount | null {
    return RedEvave.CurrentWallet
  }

  private stateFor(wallet: WalletAccount | null): State {
    const unlockPinCode = !wallet?.PinCode
    return { unlockPinCode, showBalance: unlockPinCode && AppSetting.setting.ShowBalance }
  }

  override componentDidMount() {
    super.componentDidMount()
    const redraw = () => this.refreshPage()
    this.addEvent(APP_EVENT.hadBindWallet, redraw)
    this.addEvent(APP_EVENT.hadAddTokenToWallet, (coin) => this.showBalanceOf(coin))
    this.addEvent(APP_EVENT.hadRemoveTokenFromWallet, () => this.redrawBehind())
    this.addEvent(APP_EVENT.multiKeyCoinSymbolChange, redraw)
    this.addEvent(APP_EVENT.appSettingChanged, redraw)
    this.addEvent(APP_EVENT.hadSendTransaction, (transaction) => this._dealHadSendTransaction(transaction))
    this.addEvent(APP_EVENT.onHadSendT2TDExchangeOrder, ({ PaymentToken: paid }) => {
      if (paid instanceof BlockChainCoin) this.followBalanceOf(paid)
    })
    this.addEvent(APP_EVENT.shouldRecheckPinCode, (wallet) => this._dealReCheckPinCode(wallet))
    this.addEvent(APP_EVENT.hadChangeCurrentWallet, (wallet) => this.onWalletChanged(wallet))
    this.addEvent(APP_EVENT.scanQRReceiptCode, async (code) => (await qr()).dealReceiptQRCode(this, code))
    this.addEvent(APP_EVENT.scanQRAddress, async (address) =>
      (await import('./scannedAddress')).dealAddressQRCode(this, address),
    )
    this.addEvent(APP_EVENT.scanQRHashSignCode, async (code) => (await qr()).dealSignalHashQRCode(this, code))
    this.addEvent(APP_EVENT.scanNorvikFormatQRCode, async (message) => (await qr()).dealNorvikFormatQRCode(message))
    this.addEvent(APP_EVENT.scanHDWalletMultiSign, async (message) => (await qr()).dealMultiSigQRCode(message))
    this.addEvent(APP_EVENT.scanQRCode_RUDA_REZo, async (text) => (await qr()).dealKEPXDCExQRCode(this, text))
    this.addEvent(APP_EVENT.scanQRMnemonic, async (words) => {
      if (UIMgr.currentScene !== 'InputMnemonicPage') (await qr()).dealMnemonicQRCode(words) // that page takes them itself
    })
    this.addEvent(APP_EVENT.scanQRCodeUR, async (request) => (await qr()).dealURQRCode(request))
    this.onWalletChanged(this.Account)
    window.addEventListener('online', this.onOnline)
  }
  override componentWillUnmount() {
    super.componentWillUnmount()
    window.removeEventListener('online', this.onOnline)
  }
  /** What could not be asked meanwhile. */
  private onOnline = () => this.onFront()

  override componentDidUpdate(before: Partial<PopReturn>) {
    const { walletInfoSetting, forceUpdateNumber } = this.props
    if (forceUpdateNumber !== before.forceUpdateNumber && walletInfoSetting) this._dealReCheckPinCode(this.Account)
  }

  /** However the wallet became current: its own PIN must be given. */
  private onWalletChanged(wallet: WalletAccount | null) {
    if (!wallet || wallet.WalletID !== this.checkedWallet) this._dealReCheckPinCode(wallet)
    this.setState({ isOutdated: false })
    this.runDelay(() => {
      void this.updateWalletMessage()
      if (wallet) loadCoinHomes(wallet)
    }, 500) // after the first picture
  }

  /** It would stand with a balance of zero until the next refresh of all. */
  private showBalanceOf(coin: BlockChainCoin) {
    this.redrawBehind()
    if (coin.BelongToWallet !== this.Account) return
    coin.getListedBalance().then(
      () => this.redrawBehind(),
      (error: unknown) => console.log('balance of one coin: ', error),
    )
  }

  // PIN

  _dealReCheckPinCode(wallet: WalletAccount | null): void {
    this.checkedWallet = wallet?.WalletID ?? null
    this.setState(this.stateFor(wallet))
    setUnlocked(!wallet?.PinCode)
    const pad = this.PinCodeView.current
    if (!wallet?.PinCode) return pad?.hideInputPinCodeView()
    if (!pad) return
    checkPin(this, pad, wallet, { showCancelBtn: false, maskCancel: false }).then(
      () => (wallet === this.Account ? this.unlock() : this._dealReCheckPinCode(this.Account)),
      () => this._dealReCheckPinCode(this.Account), // a wrong password, or the wallet is gone
    )
  }

  /** Money may have come meanwhile. */
  protected override onFront(): void {
    void this.updateWalletMessage()
  }
  override _handleAppStateChange(state: AppState): void {
    const { Account } = this
    if (state === 'background' && Account?.PinCode && lockedInFront() !== Account) this._dealReCheckPinCode(Account)
  }

  private unlock() {
    this.setState({ unlockPinCode: true, showBalance: AppSetting.setting.ShowBalance })
    setUnlocked(true)
  }

  // Refreshing

  async refreshWalletInfos(): Promise<void> {
    if (!this.Account) return
    // A closed one hears each time which addresses might have something to claim: only a pull asks it again
    if (RedEvave.AppT2TDExchangeMgr?.isSwitchKnown) this.askExchange()
    if (!navigator.onLine) return this.toastMessage(_t('assetHomePage.offline'))
    await this.waitFor(this.updateWalletMessage(), { limit: REFRESH_LIMIT }).catch(() => {})
  }

  /** Whether it is open: without its answer there is no tab for it. */
  private askExchange(): void {
    const exchange = RedEvave.AppT2TDExchangeMgr
    if (AppConfig.isSupportT2TDExchange && exchange && !exchange.AppExchangeEnable)
      exchange.updateSupportExchangeList().catch((error: unknown) => console.log('get t2t exchange info fail:', error))
  }
  /** What coins and fees cost, and whether there is an exchange: nobody waits for it. */
  protected updatePrices(): void {
    if (!RedEvave.AppT2TDExchangeMgr?.isSwitchKnown) this.askExchange()
    RedEvave.RecommendedGasPricesHelper.updateAllRecommendGasPrices()
    for (const domain of RedEvave.Blockchain.CoinPriceMgr.domainsInUse)
      RedEvave.Blockchain.getLastCoinPrice(null, domain).then(
        () => this.refreshPage(),
        (error: unknown) => console.log('getLastCoinPrice error: ', error),
      )
  }
  async updateWalletMessage(): Promise<void> {
    this.updatePrices()
    const wallet = this.Account
    if (!wallet) return
    await this.updateBalances(wallet)
    if (!this.isInFront) return
    wallet.addUnbindRC20Token(() => this.refreshPage())
    wallet.addUnbindMultisigAccount(() => this.refreshPage())
  }

  protected async updateBalances(wallet: WalletAccount): Promise<void> {
    const isShown = () => wallet === this.Account
    const waitOn = () => this.runDelay(() => isShown() && this.setState({ isOutdated: true }), LIMIT.quick)
    let late = waitOn()
    try {
      const isComplete = await wallet.updateHoldingChainCoinBalance(
        () => {
          this.cleanDelayTimer(late)
          late = waitOn() // many answers may take long, one after the other
          this.redrawSoon()
        },
        () => this.isInFront, // a slow line is free for the payment that is made there
      )
      if (isShown()) this.setState({ isOutdated: !isComplete })
    } catch (error) {
      console.log('updateHoldingChainCoinBalance error: ', error)
    } finally {
      this.cleanDelayTimer(late)
    }
  }

  /** Many coins answer one right after the other. Drawing many rows makes room for the user's taps and scrolling. */
  private redrawSoon(): void {
    if (this.isRedrawDue) return
    this.isRedrawDue = true
    this.runDelay(() => {
      this.isRedrawDue = false
      this.redrawBehind()
    }, 300)
  }
  /** Coins come and go on other pages, which must not wait for this one. */
  private redrawBehind(): void {
    startTransition(() => this.refreshPage())
  }

  // Leaving

  onMenuButtonClicked(): void {
    UIMgr.drawerOpen()
  }
  onScanButtonClicked(): void {
    UIMgr.push('qrCodeScanner', { takesAddress: true })
  }
  onQRReceiptButtonClicked(): void {
    if (this.Account) UIMgr.push('QRPaymentReceiptPage', { wallet: this.Account })
  }
  onWalletSettingButtonClicked(): void {
    const wallet = this.Account
    if (wallet) UIMgr.push('WalletDetailInfoPage', { wallet, navTitle: titleOf(wallet) })
  }
  onShowBalanceButtonClicked(): void {
    const ShowBalance = !this.state.showBalance
    this.setState({ showBalance: ShowBalance })
    AppSetting.setAppSetting({ ShowBalance })
  }

  onTokenCellClicked(wallet: WalletAccount, coin: BlockChainCoin): void {
    if (this.state.unlockPinCode) this.openCoin(wallet, coin)
  }
  /** An NFT is shown in the home of the coin that pays its fees. */
  private openCoin(wallet: WalletAccount, coin: BlockChainCoin) {
    const scrollToNftList = coin.isNorvikDAduriNFToken
    const token = scrollToNftList ? coin.GasToken : coin
    if (token) UIMgr.pushForCoin(coinRoute(wallet, coin), { token, wallet, navTitle: titleOf(wallet), scrollToNftList })
  }

  /** What a payment leaves of the coin, and of the one that pays its fee. */
  private followBalanceOf(paid: BlockChainCoin | null): void {
    const look = () => {
      for (const coin of new Set([paid, paid?.GasToken])) {
        coin?.expectNewBalance()
        if (coin && this.isInFront) this.showBalanceOf(coin) // as above, a slow line is left to the next payment
      }
    }
    for (const ms of SOON) this.runDelay(look, ms) // not `lookSoon`: another coin's payment may follow before the block
  }

  /** The sent coin's home, unless the news is late: then the user is busy elsewhere. */
  _dealHadSendTransaction(transaction: BlockchainTransaction): void {
    this.followBalanceOf(transaction.Coin)
    const wallet = this.Account
    if (!wallet || transaction.WalletID !== wallet.WalletID || UIMgr.currentScene !== 'tabAssessmentHome') return
    const { TokenName: Name, FromAddress: Address } = transaction
    const ids = ['Contract', 'ContractAddress', 'PropertyID', 'InscriptionId', 'TokenID']
    const known = Object.fromEntries(ids.map((id) => [id, Reflect.get(transaction, id)]))
    const coin = transaction.Coin ?? wallet.tokenWithName({ Name, Address, ...known })
    if (coin) setTimeout(() => whenUnlocked(() => this.openCoin(wallet, coin)))
  }

  onAddButtonClicked(): void {
    const wallet = this.Account
    if (!this.state.unlockPinCode) return
    if (wallet) return UIMgr.push(managePages[wallet.WalletType], { wallet })
    if (!AppConfig.isSupportCSWallet && !AppConfig.isSupportDUDWallet) return UIMgr.push('CreateHDWalletHomePage')
    this.showPrompt(
      <CustomizeActionSheetPrompt
        title={_t('assetHomePage.addWallet')}
        data={walletEntries()}
        onCellClicked={(route) => UIMgr.push(route)}
      />,
    )
  }

  // Bar and header

  override renderNavigationTitle(): ReactNode {
    const wallet = this.Account
    if (!wallet) return null
    return (
      <>
        <bdi translate="no">{wallet.Name}</bdi>
        {wallet.WalletType !== 'HD' && <small>{kindOfWallet(wallet)}</small>}
      </>
    )
  }
  override navigationLeftButton(): ReactNode {
    return <IconButton icon={Menu} label={_t('assetHomePage.wallets')} onPress={() => this.onMenuButtonClicked()} />
  }

  override navigationRightButton(): ReactNode {
    if (!this.Account)
      return <IconButton icon={ScanLine} label={_t('assetHomePage.scan')} onPress={() => this.onScanButtonClicked()} />
    return (
      <IconButton
        icon={Ellipsis}
        label={_t('common.more')}
        disabled={!this.state.unlockPinCode}
        onPress={() => this.showTopRightMenu()}
      />
    )
  }
  protected showTopRightMenu(): void {
    const rows = [
      { key: 'scan', icon: ScanLine, text: _t('assetHomePage.scan'), run: () => this.onScanButtonClicked() },
      { key: 'receive', icon: QrCode, text: _t('assetHomePage.receipt'), run: () => this.onQRReceiptButtonClicked() },
      { key: 'set', icon: Settings, text: _t('assetHomePage.setting'), run: () => this.onWalletSettingButtonClicked() },
    ]
    this.showPrompt(
      <CustomizeActionSheetPrompt
        title={<bdi>{this.Account?.Name}</bdi>}
        data={rows}
        onCellClicked={(key) => rows.find((row) => row.key === key)?.run()}
      />,
    )
  }

  override renderHeader(): ReactNode {
    if (this.Account) return this.renderTotal()
    const welcome = AppConfig.isSupportCSWallet ? 'assetHomePage.hadNoBindWallet' : 'assetHomePage.hadNoCreateWallet'
    return (
      <div className="total">
        <img className="sign" src="icon.svg" alt="" />
        <h2>{_t(welcome).replace('{}', AppConfig.AppLocalName())}</h2>
        <small>{_t('assetHomePage.keysStayHere')}</small>
      </div>
    )
  }

  /** The caption, the one amount, and what else belongs below it. */
  protected total(): { caption: string; amount: string; below?: ReactNode } {
    const coins = this.Account?.HoldingChainCoin ?? []
    return { caption: `${_t('assetHomePage.total')}, ${AppSetting.ShowCoinValue}`, amount: totalValueText(coins) }
  }

  private renderTotal() {
    const { unlockPinCode, showBalance } = this.state
    const { caption, amount, below } = this.total()
    const CardID = this.Account?.CardID
    return (
      <div className="total" inert={!unlockPinCode}>
        <small>
          <span>{caption}</span>
          {unlockPinCode && (
            <IconButton
              icon={showBalance ? Eye : EyeOff}
              label={_t(showBalance ? 'assetHomePage.hideBalance' : 'assetHomePage.showBalance')}
              onPress={() => this.onShowBalanceButtonClicked()}
            />
          )}
        </small>
        <Amount text={showBalance ? amount : HIDDEN} size="hero" />
        {below}
        {this.state.isOutdated && <small role="status">{_t('assetHomePage.outdated')}</small>}
        {CardID && (
          <button type="button" className="chip" onClick={() => void this.copy(CardID)}>
            {cardNumber(CardID)}
            <Copy />
          </button>
        )}
      </div>
    )
  }

  // Coins

  /** Whether the user may hide the coins without balance. */
  protected get hasZeroFilter(): boolean {
    return AppConfig.showZeroCurrencyFilter
  }
  _showTokenList(): readonly BlockChainCoin[] {
    const { HoldingChainCoin: coins = [], FilterZeroCurrency = false } = this.Account ?? {}
    if (!FilterZeroCurrency || !this.hasZeroFilter) return coins
    return coins.filter(({ Balance, isBalanceKnown }) => !isBalanceKnown || Balance.defaultUnit !== '0')
  }

  override renderPage(): ReactNode {
    const wallet = this.Account
    return (
      <>
        <div className="asset-home" inert={!this.state.unlockPinCode}>
          {wallet ? this._renderBottomView(wallet) : this.renderAddWallet()}
        </div>
        <PinCodeView ref={this.PinCodeView} />
      </>
    )
  }

  private renderAddWallet() {
    const bindsToo = AppConfig.isSupportCSWallet || AppConfig.isSupportDUDWallet
    return (
      <button type="button" className="card center" onClick={() => this.onAddButtonClicked()}>
        <span className="tile big">
          <Plus />
        </span>
        <b>{_t('assetHomePage.addWallet')}</b>
        <small>{_t(bindsToo ? 'assetHomePage.clickToBind' : 'assetHomePage.clickToCreate')}</small>
      </button>
    )
  }

  protected _renderBottomView(wallet: WalletAccount): ReactNode {
    return this._renderAssetList(wallet)
  }

  protected _renderAssetList(wallet: WalletAccount): ReactNode {
    const isFiltered = wallet.HoldingChainCoin.length > 0
    return (
      <AssetList
        coins={this._showTokenList()}
        renderRow={(coin) => this._renderAssetListItem(wallet, coin)}
        onRefresh={() => this.refreshWalletInfos()}
        onReordered={(moved, to) => {
          wallet.moveHoldingChainCoin(moved, to)
          this.refreshPage()
        }}
        header={this._renderListHeaderComponent(wallet)}
        empty={
          <EmptyView
            icon={isFiltered ? WalletMinimal : Coins}
            title={_t(isFiltered ? 'assetHomePage.allFiltered' : 'assetHomePage.noCoins')}
            text={isFiltered ? undefined : _t('assetHomePage.noCoinsMsg')}
          />
        }
      />
    )
  }

  protected isCoinDisabled(_coin: BlockChainCoin): boolean {
    return false
  }
  protected _renderAssetListItem(wallet: WalletAccount, coin: BlockChainCoin): ReactNode {
    return (
      <AssetListCell
        coin={coin}
        wallet={wallet}
        unlockPinCode={this.state.unlockPinCode}
        disabled={this.isCoinDisabled(coin)}
        onPress={(owner, token) => this.onTokenCellClicked(owner, token)}
      />
    )
  }

  protected _renderListHeaderComponent(wallet: WalletAccount): ReactNode {
    // Who hides the amounts hides this, too
    const looksMistyped = this.state.showBalance && wallet instanceof HDWallet && wallet.looksMistyped
    return (
      <>
        {looksMistyped && <p className="card info">{_t('recoverWalletPage.passwordStake')}</p>}
        <div className="section">
          <h2>{_t('assetHomePage.asset')}</h2>
          <IconButton
            icon={Plus}
            label={_t('assetHomePage.addCoin')}
            disabled={!this.state.unlockPinCode}
            onPress={() => this.onAddButtonClicked()}
          />
        </div>
        {this.hasZeroFilter && (
          <Suspense>
            <ZeroFilter wallet={wallet} onChanged={() => this.refreshPage()} />
          </Suspense>
        )}
      </>
    )
  }
}
