import { Search } from 'lucide-react'
import { createRef, Fragment, memo, type ReactNode, useRef } from 'react'
import { APP_EVENT } from '@core/events'
import { _t, AppConfig, BlockchainDef, RedEvave, StoreMgr } from '@core/globals'
import { LIMIT } from '@core/spans'
import { pause, reasonOf } from '@core/tools'
import { isSameToken, mainCoinsOfChain } from '@nk/blockchain/chain/supportedCoins'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { isNamed } from '@nk/blockchain/coin/blockchainCoinTools'
import { isSearched } from '@nk/blockchain/wallet/discovery'
import { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { type Hanging, hangingOn, hangingOnCoin } from '@nk/blockchain/wallet/holding'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { chainTitle } from '../../ui/chainTitle'
import { NavBarPage } from '../../ui/BasePage'
import { IconButton } from '../../ui/controls'
import { UIMgr } from '../../ui/navigation/navigation'
import { CustomizeActionSheetPrompt } from '../../ui/sheets'
import { useDrawnRows } from '../../ui/lists/useReach'
import { AssetPageCreateReturn } from '../../ui/navigation/popReturn'
import { offeredStandards, type TokenStandard } from '../tokenSearch/tokenStandards'
import { DeFiManager } from '../webPages/defi/DeFiManager'
import { AddressInputPrompt, type AddressPrompt } from './AddressInputPrompt'
import { coinListOfWallet, heldCoins, keyOfListed, type ListedCoin, listsChain } from './chainSections'
import { CoinListCell } from './CoinListCell'
import { lossesIn, stepsBefore } from './openEnds'
import { walletKinds } from './walletKinds'
import { whyFailed } from '../../ui/whyFailed'

/** Once the user has confirmed one, tokens leave cold and card wallets unasked until the app ends. */
let hadConfirmedTokenRemoval = false

/** Before the coin leaves: the DeFi service knows the wallet by its address. */
function unregister(wallet: WalletAccount): void {
  DeFiManager.unRegisterWalletDevice(wallet).then(
    () => console.log('defi unregister token done'),
    (error: unknown) => console.log('defi unregister token fail', reasonOf(error)),
  )
}

function heldByAnyWallet(coin: ListedCoin): BlockChainCoin[] {
  const { WalletAccounts, MultisigAccounts } = RedEvave.WalletMgr
  const held = [...WalletAccounts, ...MultisigAccounts].flatMap(({ HoldingChainCoin }) => HoldingChainCoin)
  return held.filter((other) => isSameToken(other, coin))
}

/** Which coins and tokens a wallet holds. What a switch does depends on the wallet's kind. */
export class ManageWalletCoinPage extends NavBarPage<{ wallet: WalletAccount }> {
  private readonly AddressPrompt = createRef<AddressPrompt>()
  /** Once the right one was typed; it goes with the page. */
  private _inputPassword: string | null = null
  private hadAttentionWhenDeleteToken = false

  private get wallet(): WalletAccount {
    return this.props.wallet
  }
  private get kind() {
    return walletKinds[this.wallet.WalletType]
  }

  override componentDidMount(): void {
    super.componentDidMount()
    this.addEvents([APP_EVENT.hadAddTokenToWallet, APP_EVENT.hadRemoveTokenFromWallet], () => this.refreshPage())
  }
  override componentWillUnmount(): void {
    super.componentWillUnmount()
    this._inputPassword = null
  }
  override pagePopBack(): void {
    UIMgr.pop(AssetPageCreateReturn({ holdingCoinList: this.wallet.HoldingChainCoin.map(({ Name }) => Name) }))
  }

  // Adding

  async addCoin(coin: BlockChainCoin): Promise<void> {
    const { wallet, kind } = this
    if (coin.Contract && !(await this.knowsDecimals(coin))) return
    if (wallet instanceof HDWallet) return void (await this.addDerived(wallet, coin))
    if (coin.isGasToken) {
      if (kind.address === 'typed') this.askForAddress(coin)
      return
    }
    const address = coin.GasToken?.Address
    if (address) this.insert(coin, address)
    else this.showAlert(_t(`${kind.texts}.noMoreInfo`), _t(`${kind.texts}.noMoreInfoMsg`))
  }

  /** The catalogue may not have them, or wrong ones. False when the user has read that no server tells them. */
  private async knowsDecimals(coin: BlockChainCoin): Promise<boolean> {
    coin.updateTokenWithInfo({ WalletID: this.wallet.WalletID })
    try {
      await this.waitFor(coin.checkDecimals(), { busy: _t('manageHDWalletCoinPage.addingCoin'), limit: LIMIT.patient })
    } catch (error) {
      if (coin.Decimal < 0) this.showAlert(_t('manageHDWalletCoinPage.addFail'), whyFailed(error))
    }
    return coin.Decimal >= 0
  }

  /**
   * False when the wallet refused it, which the user knows by then. A switch says nothing of what a token is: one that came by
   * itself stays a stranger's, without a price. Who searches for it has read that its contract counts.
   */
  private insert(coin: BlockChainCoin, Address: string): boolean {
    coin.updateTokenWithInfo({ Address, WalletID: this.wallet.WalletID })
    const result = this.wallet.insertCoinToWallet(coin)
    if ('error' in result) this.showAlert(_t(`${this.kind.texts}.addFail`), whyFailed(result.message))
    return !('error' in result)
  }

  private askForAddress(coin: BlockChainCoin): void {
    const onSubmit = (text: string) => {
      const address = text.trim()
      if (coin.isValidatdAduriAddress(address, coin.RunInNetwork?.NetworkName)) this.insert(coin, address)
      else this.showAlert(_t('createOBWalletPage.invalidAddress'), _t('createOBWalletPage.invalidAddressMsg'))
    }
    this.AddressPrompt.current?.show({ aimChain: coin.BelongToChain, onSubmit })
  }

  /** A token brings its chain's main coin along: it can't move without it. */
  private async addDerived(wallet: HDWallet, coin: BlockChainCoin): Promise<boolean> {
    const password = await this._getPassword(wallet)
    if (password === null) return false
    const coins = coin.GasToken ? [coin] : [...this.newMainCoin(coin.BelongToChain), coin]
    this.showActivityToast(_t('manageHDWalletCoinPage.addingCoin'))
    await this.pause(100) // deriving a key stops the screen: the toast must be drawn before
    try {
      for (const one of coins) {
        const address = await wallet.addressOfWalletCoin(one, password)
        if (!address) throw new Error(_t('coinInformationPage.recoverFailMsg'))
        await pause() // with many coins, saving them and the toast's end take long, too
        if (!this.insert(one, address)) return false
        await pause()
      }
      return true
    } catch (error) {
      this.showAlert(_t('manageHDWalletCoinPage.addFail'), whyFailed(error))
      return false
    } finally {
      this.hideActivityToast()
    }
  }
  private newMainCoin(chain: string): BlockChainCoin[] {
    return mainCoinsOfChain(chain, { WalletID: this.wallet.WalletID, AddressIndex: 0 }).slice(0, 1)
  }

  /** Null when the user turned back. */
  private async _getPassword(wallet: HDWallet): Promise<string | null> {
    // Also one that is known: deriving a key would else stretch it, and stop the screen for a second
    if (this._inputPassword !== null && (await this.checkPassword(wallet, this._inputPassword)))
      return this._inputPassword
    this._inputPassword = await this.passwordOf(
      wallet,
      _t('manageHDWalletCoinPage.inputPassword'),
      _t('manageHDWalletCoinPage.inputPasswordMsg'),
      _t('manageHDWalletCoinPage.incorrectPassword'),
      _t('manageHDWalletCoinPage.incorrectPasswordMsg'),
    )
    return this._inputPassword
  }

  // Removing

  async removeCoin(held: BlockChainCoin): Promise<void> {
    const { wallet } = this
    const { texts, asks, isRegistered } = this.kind
    await StoreMgr.readHistories()
    const hanging = hangingOnCoin(held, wallet.HoldingChainCoin)
    if (this.isStillNeeded(held, hanging)) return
    const isToken = !!held.Contract
    const mayGo = asks === 'never' || (asks === 'onceInAppRun' && hadConfirmedTokenRemoval)
    if (isToken && mayGo && hanging.size === 0) return wallet.removeCoinFromWallet(held)
    const remove = async () => {
      if (isToken && asks === 'onceInAppRun') hadConfirmedTokenRemoval = true
      if (isNamed(held, 'YCoin') && isRegistered) unregister(wallet)
      const removed = this.pause(50).then(() => {
        wallet.removeCoinFromWallet(held)
        return pause() // with many coins the toast would leave at the end of a long task
      })
      await this.waitFor(removed, { busy: _t('manageHDWalletCoinPage.removingCoin') })
    }
    this.showAlert(
      _t(`${texts}.willUnbindCoin`).replace('{}', () => held.ShowName),
      [...this.whatRemovalMeans(held), ...lossesIn(hanging)].join('\n'),
      { text: _t(`${texts}.cancelUnbindCoin`), style: 'cancel' },
      { text: _t(`${texts}.unbindCoin`), style: 'destructive', onPress: () => void remove() },
    )
  }
  /** True when another step has to come first, which the user then reads. */
  private isStillNeeded({ ShowSymbol }: BlockChainCoin, hanging: Hanging): boolean {
    const steps = stepsBefore(hanging)
    if (steps.length > 0)
      this.showAlert(
        _t('openEnds.stillNeeded').replace('{}', () => ShowSymbol),
        steps.join('\n'),
      )
    return steps.length > 0
  }
  private whatRemovalMeans(held: BlockChainCoin): string[] {
    if (held.Contract) return [_t('manageCSWalletCoinPage.willUnbindCoinERC20')]
    if (!held.isGasToken) return [_t('manageCSWalletCoinPage.willUnbindCoinMultiSigBTC')]
    const message = _t(`${this.kind.texts}.willUnbindCoinMsg`)
    return held.chain.tokens ? [message, _t('manageCSWalletCoinPage.willUnbindETHMsg')] : [message]
  }

  // The user's own tokens

  async onDeleteSupportCoinClicked(coin: ListedCoin): Promise<void> {
    await StoreMgr.readHistories()
    const hanging = hangingOn(heldByAnyWallet(coin))
    if (this.isStillNeeded(coin, hanging)) return
    if (this.hadAttentionWhenDeleteToken && hanging.size === 0) return this.deleteSupportCoin(coin)
    const { texts } = this.kind
    const onPress = () => {
      this.hadAttentionWhenDeleteToken = true
      this.deleteSupportCoin(coin)
    }
    const message = _t(`${texts}.deleteCoinMsg`).replace('{}', () => coin.ShowName)
    this.showAlert(
      _t(`${texts}.deleteCoin`),
      [message, ...lossesIn(hanging)].join('\n'),
      { text: _t('manageCoinPage.cancelDelete'), style: 'cancel' },
      { text: _t('manageCoinPage.deleteButton'), style: 'destructive', onPress },
    )
  }
  /** From the wallets first: one that held a token which no list offers could never remove it. */
  deleteSupportCoin(coin: ListedCoin): void {
    for (const held of heldByAnyWallet(coin)) held.BelongToWallet?.removeCoinFromWallet(held)
    RedEvave.Blockchain.TokenInfoMgr.deleteSupportToken({
      Contract: coin.Contract,
      ContractAddress: coin.ContractAddress,
    })
    this.refreshPage()
  }

  // Searching for further tokens

  private get standards(): TokenStandard[] {
    return offeredStandards().filter(({ chain }) => listsChain(this.wallet, chain))
  }
  onSearchButtonClicked(): void {
    const { standards } = this
    if (standards.length === 1) return this.search(standards[0]!)
    this.showPrompt(
      <CustomizeActionSheetPrompt
        title={_t('manageCoinPage.search')}
        data={standards.map(({ route, title }) => ({ key: route, text: _t(title) }))}
        onCellClicked={(key) => this.search(standards.find(({ route }) => route === key)!)}
      />,
    )
  }
  private search({ chain, route }: TokenStandard): void {
    const { wallet } = this
    const open = () => this.pushPage(route, { wallet })
    const [main] = wallet.mainTokenOfChain(chain) ? [] : this.newMainCoin(chain)
    if (!main) return open()
    const { texts } = this.kind
    const [title, message] = [`${texts}.noMainCoin`, `${texts}.noMainCoinMsg`] as const
    const named = (text: string) => text.replace('{}', main.Symbol)
    if (!(wallet instanceof HDWallet)) return this.showAlert(named(_t(title)), named(_t(message)))
    const onPress = () => void this.addDerived(wallet, main).then((isAdded) => isAdded && open())
    this.showAlert(
      named(_t(title)),
      named(_t(message)),
      { text: _t('common.cancel'), style: 'cancel' },
      { text: named(_t('manageHDWalletCoinPage.addMainCoin')), onPress },
    )
  }

  // The screen

  override renderNavigationTitle(): ReactNode {
    return _t('manageCoinPage.manageAsset')
  }
  override navigationRightButton(): ReactNode {
    if (this.standards.length === 0) return null
    return <IconButton icon={Search} label={_t('manageCoinPage.search')} onPress={() => this.onSearchButtonClicked()} />
  }
  /** The switch belongs to the phone: on a new one, what the old one had found is missing. What was deleted waits for it, too. */
  private renderMissing(): ReactNode {
    if (!this.wallet.HoldingChainCoin.some(({ BelongToChain }) => isSearched(BelongToChain))) return null
    const text = _t('manageCoinPage.unlisted').replace('{switch}', _t('settingPage.autoAddToken'))
    return <div className="card quiet">{text}</div>
  }
  override renderPage(): ReactNode {
    return (
      <>
        <CoinSections wallet={this.wallet} renderItem={(coin, held) => this._renderListItem(coin, held)} />
        {this.renderMissing()}
        {this.wallet instanceof HDWallet && !AppConfig.isSupportChain(BlockchainDef.CHAIN_NAME.BinanceBSC) && (
          <div className="card quiet">{_t('manageCoinPage.otherNetwork')}</div>
        )}
        {this.kind.address === 'typed' && (
          <AddressInputPrompt
            ref={this.AddressPrompt}
            title={_t('manageOBWalletCoinPage.inputAddress')}
            placeholder={_t('createOBWalletPage.coinAddress')}
          />
        )}
      </>
    )
  }
  _renderListItem(coin: ListedCoin, held: BlockChainCoin | undefined): ReactNode {
    return (
      <CoinListCell
        coin={coin}
        icon={(held ?? coin).ShowIcon}
        isHeld={!!held}
        canToggle={this.kind.canToggle(coin, !!held)}
        onToggle={() => void (held ? this.removeCoin(held) : this.addCoin(coin))}
        onDelete={() => void this.onDeleteSupportCoinClicked(coin)}
      />
    )
  }
}

const FIRST_ROWS = 12
const USUAL_ROWS = 60
const MORE_ROWS = 10

interface SectionsProps {
  wallet: WalletAccount
  renderItem(coin: ListedCoin, held: BlockChainCoin | undefined): ReactNode
}

interface RowProps extends Pick<SectionsProps, 'renderItem'> {
  coin: ListedCoin
  icon: string | undefined
  held: BlockChainCoin | undefined
}
/** The page is drawn at every tap, a row when its coin has come or gone. */
const CoinRow = memo(
  ({ coin, held, renderItem }: RowProps) => renderItem(coin, held),
  (before, now) =>
    before.held === now.held && before.icon === now.icon && keyOfListed(before.coin) === keyOfListed(now.coin),
)

/** Of thousands of tokens the next ones are drawn when the user comes near them. */
function CoinSections({ wallet, renderItem }: SectionsProps) {
  const list = useRef<HTMLDivElement>(null)
  const reach = useDrawnRows(list, FIRST_ROWS, MORE_ROWS, USUAL_ROWS)
  const heldFor = heldCoins(wallet)
  return (
    <div ref={list}>
      {coinListOfWallet(wallet, reach).map(({ key, data }) => (
        <Fragment key={key}>
          <div className="section">
            <h2>{chainTitle(key)}</h2>
          </div>
          <div className="card">
            {data.map((coin) => {
              const held = heldFor(coin)
              return (
                <div key={keyOfListed(coin)} className="lazy">
                  <CoinRow icon={held?.ShowIcon} {...{ coin, held, renderItem }} />
                </div>
              )
            })}
          </div>
        </Fragment>
      ))}
    </div>
  )
}
