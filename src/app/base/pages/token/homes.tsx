import { ArrowRightLeft, Link2, PenLine, ShieldCheck, Users } from 'lucide-react'
import type { ReactNode } from 'react'
import { BigNumber } from '@core/bigNumber'
import { APP_EVENT, type AppEvent } from '@core/events'
import { _t, AppConfig, BlockchainDef } from '@core/globals'
import { LIMIT, SECOND } from '@core/spans'
import { PROMISE_TIMEOUT } from '@core/tools'
import { OfflineWalletModule, signsForOthers, type UREncoder } from '@coldwallet/ur/offlineWallet'
import type { DOVUruvOKU } from '@nk/blockchain/chain/dovUruv/coin/DOVUruvOKU'
import { DOVUruvUtil } from '@nk/blockchain/chain/dovUruv/DOVUruvUtil'
import { publicKeyOfHDNode } from '@nk/blockchain/chain/keys'
import type { RippleXRP } from '@nk/blockchain/chain/ripple/coin/RippleXRP'
import { ACTIVATION_FEE, type MultiKeyTRX } from '@nk/blockchain/chain/tron/coin/multiKey'
import { isNamed } from '@nk/blockchain/coin/blockchainCoinTools'
import { isMultiKeyTRX } from '@nk/blockchain/coin/kinds'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { UIMgr } from '../../ui/navigation/navigation'
import { alertFailedRefresh } from '../payment/refreshCoin'
import { type MenuRow, TokenHomePagePro } from './TokenHomePagePro'
import { UnfinishedTxList } from './TokenTxList'
import { asFarAsRead } from './txRow'
import './token.css'

/** Accounts of several keys list what still waits for signatures beside their history. */
abstract class SharedAccountHome extends TokenHomePagePro {
  protected abstract readonly unfinishedChange: AppEvent

  override componentDidMount(): void {
    super.componentDidMount()
    this.addEvent(this.unfinishedChange, () => this.refreshPage())
  }
  isShowUnTxListView(): boolean {
    if (!['HD', 'Cold', 'OB'].includes(this.props.wallet.WalletType)) return false
    return asFarAsRead(() => this.Token.UnTransactions).length > 0
  }
  protected override lists() {
    const unfinished = {
      key: 'unfinished',
      title: _t('MultisigEToken.unfinishedTxOrder'),
      content: (
        <UnfinishedTxList
          token={this.Token}
          changed={this.unfinishedChange}
          requestRefreshTokenInfos={() => void this._refreshTokenInfos()}
        />
      ),
    }
    return this.isShowUnTxListView() ? [...super.lists(), unfinished] : super.lists()
  }
}

export class TokenHomePage_BTC extends SharedAccountHome {
  protected override readonly unfinishedChange = APP_EVENT.multiSigBTCUnTransactionChange

  override _TopRightMenuCells(): MenuRow[] {
    const isOffered = this.isHDWallet() && isNamed(this.Token, 'BTC') && AppConfig.isSupportMultiSigBTC
    const create = {
      icon: Users,
      text: _t('MultiSigBTC.createPageTitle'),
      run: () => void this._onCreateMultiSigBTCButtonClicked(),
    }
    return [...this.baseTokenMenuCells(), ...(isOffered ? [create] : [])]
  }

  /** The page starts its list of partners with this coin's public key. */
  async _onCreateMultiSigBTCButtonClicked(): Promise<void> {
    const password = await this.askForPassword(_t('MultiSigBTC.inputPassword'))
    if (password === null) return
    const { wallet } = this.props
    this.withKeyNode(password, async (node) => {
      const publicKey = await publicKeyOfHDNode(node)
      UIMgr.push('CreateMultiSigBTCPage', { pageParams: { wallet, publicKey: String(publicKey ?? '') } })
    })
  }
  override _refreshOtherInfos(): void {
    this.refreshPage()
  }
}

export class TokenHomePage_ETH extends TokenHomePagePro {
  override _TopRightMenuCells(): MenuRow[] {
    return [...this.baseTokenMenuCells(), ...this.multisigMenuCell(), ...this.externalWalletCell()]
  }
  multisigMenuCell(): MenuRow[] {
    const { Ethereum, Ethereum_Test } = BlockchainDef.CHAIN_NAME
    const { BelongToChain } = this.Token
    const isOffered =
      (BelongToChain === Ethereum && AppConfig.isSupportMultisigETH) ||
      (BelongToChain === Ethereum_Test && AppConfig.isSupportMultisigETHTestnet)
    const create = {
      icon: Users,
      text: _t('MultisigEToken.createPageTitle'),
      run: () => this._onCreateMultisigTokenButtonClicked(),
    }
    return this.isHDWallet() && isOffered ? [create] : []
  }
  /** The coin of the chain pays for it, also from a token's home. */
  _onCreateMultisigTokenButtonClicked(): void {
    const { wallet } = this.props
    const token = this.Token.GasToken ?? this.Token
    UIMgr.pushForCoin('CreateMultisigDAduriTokenPage', { wallet, token, popBackToPageKey: UIMgr.currentScene })
  }

  private externalWalletCell(): MenuRow[] {
    const { isGasToken, BelongToChain } = this.Token
    const isOffered = isGasToken && AppConfig.isSupportChainUR(BelongToChain) && signsForOthers(this.props.wallet)
    const run = () => void (this.isHDWallet() ? this.bindHDWallet() : this.bindDUDWallet())
    return isOffered ? [{ icon: Link2, text: _t('qrURPage.pageBindTitle'), run }] : []
  }
  async bindHDWallet(): Promise<void> {
    const password = await this.askForPassword(_t('coinInformationPage.inputPwForBind'))
    if (password === null) return
    await this.showBindCode(() => OfflineWalletModule.bindOfflineHDWallet(this.props.wallet as HDWallet, password))
  }
  async bindDUDWallet(): Promise<void> {
    const { wallet } = this.props
    const card = await this.startNFCAfterCheckSupportAndEnable().then(
      () => this.startScanZEVaduWallet(wallet.WalletID),
      () => null, // the user has read why
    )
    if (card) await this.showBindCode(() => OfflineWalletModule.bindOfflineDUDWallet(wallet, card))
  }
  private async showBindCode(encode: () => Promise<UREncoder | null>): Promise<void> {
    const encoding = this.waitFor(this.pause(100).then(encode), { busy: _t('coinInformationPage.recoverBindData') })
    const urEncode = await encoding.catch((error: unknown) => console.log('bind code error: ', error))
    if (urEncode) this.pushPage('QRCodeEncodeURPage', { urEncode, qrType: 1 })
    else this.showAlert(_t('coinInformationPage.recoverFail'), _t('coinInformationPage.recoverBindFailMsg'))
  }

  override _refreshOtherInfos(): void {
    this.refreshPage()
  }
}

export class TokenHomePage_OKU extends TokenHomePagePro {
  override get Token(): DOVUruvOKU {
    return this.props.token as object as DOVUruvOKU
  }
  /** The wallet has several of them: the key type tells which one this is. */
  override renderNavigationTitle(): ReactNode {
    return this.title(this.Token.Symbol, DOVUruvUtil.nameOfKeyType(this.Token.KeyType)?.SubName)
  }

  override _TopRightMenuCells(): MenuRow[] {
    const base = this.baseTokenMenuCells()
    if (!this.isHDWallet()) return base
    const { Token: token } = this
    const sign = {
      icon: PenLine,
      text: _t('MessageSignPage.signMessage'),
      run: () => this.pushPage('SignMessagePage', { token }),
    }
    const verify = {
      icon: ShieldCheck,
      text: _t('MessageSignPage.verifySign'),
      run: () => this.pushPage('VerifySignMessagePage', { token }),
    }
    return [...base, sign, verify, ...this.transferAllCell()]
  }

  /** Coins of the first key type move to the one that the build prefers. */
  private transferAllCell(): MenuRow[] {
    const { DefaultOKUKeyType } = AppConfig
    const { KeyType } = this.Token
    // An unchecked one from a backup code may be somebody else's
    const target = this.props.wallet.HoldingChainCoinDefaultOKU?.ShowAddress
    const isOffered = KeyType === 0 && KeyType !== DefaultOKUKeyType && target
    const name = DOVUruvUtil.nameOfKeyType(DefaultOKUKeyType)?.SubName ?? ''
    const transfer = {
      icon: ArrowRightLeft,
      text: `${_t('OKUTokenPage.transAllTo')} ${name}`,
      run: () => this._transAllToDefaultOkuAddress(),
    }
    return isOffered ? [transfer] : []
  }

  _transAllToDefaultOkuAddress(): void {
    void this.withNewBalance(async () => {
      const { Token: token } = this
      const { HoldingChainCoinDefaultOKU: target } = this.props.wallet
      if (BigNumber(token.Balance.minimumUnit).isZero()) return this.showAlert(_t('paymentETHPage.notEnoughBalance'))
      try {
        const { OutputCrystals } = await token.calPayAllAmount([{ address: 'PayAllAddress', isPayAll: true }], 0)
        const paid = OutputCrystals.find(({ OwnerAddress }) => OwnerAddress === 'PayAllAddress')
        const txInfo = {
          BelongToChain: token.BelongToChain,
          ToAddress: target?.Address ?? '',
          Amount: paid?.Satoshis ?? '0',
          KeyType: token.KeyType,
          noSupportAddMoreTx: true,
        }
        this.pushPage('PaymentOKUPage', { token, txInfo })
      } catch (error) {
        console.log('transfer all error: ', error)
        const isWaiting = BigNumber(token.Balance.minimumUnit).gt(token.ValidBalance.minimumUnit)
        this.showAlert(_t('paymentETHPage.noGas'), isWaiting ? _t('paymentBTCPage.ValidBalanceInsufficient') : '')
      }
    })
  }

  override _paymentAction(): void {
    void this.withNewBalance(
      () => this.openPayment(),
      () => this.maySign(),
    )
  }
  /** Key types may sign from certain heights on. */
  private async maySign(): Promise<boolean> {
    const { Token } = this
    const check = Token.checkKeyTypeValidToTx()
    try {
      const { isSupport, blockNumber } = await this.waitFor(check, {
        busy: _t('coinPage.updateInfo'),
        limit: LIMIT.long,
      })
      if (!isSupport) this.showAlert('', DOVUruvUtil.keyTypeRefusal(blockNumber, Token.KeyType))
      return isSupport
    } catch (error) {
      alertFailedRefresh(this, error)
      return false
    }
  }
}

const ACTIVITY_LIMIT = 6 * SECOND

/** An account is on the ledger only once it has been funded. */
export class TokenHomePage_XRP extends TokenHomePagePro {
  override get Token(): RippleXRP {
    return this.props.token as object as RippleXRP
  }

  override onPaymentButtonClicked(): void {
    this.runInCurrentScene(() => void this.actionIfRippleActivity(() => this._paymentAction()))
  }
  /** Asks the ledger whatever is stored. An answer after the limit still counts. */
  async actionIfRippleActivity(action: () => void): Promise<void> {
    const take = (isActive: boolean) =>
      this.runInCurrentScene(() => {
        this.refreshPage()
        if (isActive) action()
        else this.showAlert(_t('paymentXRPPage.accountNotActivity'), _t('paymentXRPPage.accountNotActivityMsg'))
      })
    const wait = { busy: _t('paymentXRPPage.checkAccountActivity'), limit: ACTIVITY_LIMIT, late: take }
    try {
      take(await this.waitFor(this.Token.checkAddressActivity(), wait))
    } catch (error) {
      const why = error === PROMISE_TIMEOUT ? 'checkAccountActivityTimeOut' : 'accountActivityNotConfirmMsg'
      this.showAlert(_t('paymentXRPPage.accountActivityNotConfirm'), _t(`paymentXRPPage.${why}`))
    }
  }
  override _refreshOtherInfos(): void {
    this.Token.checkAddressActivity().then(
      () => this.refreshPage(),
      (error: unknown) => console.log('checkAddressActivity error: ', error),
    )
  }

  override _renderTokenAddressString(): ReactNode {
    const { isActivity } = this.Token
    const flag = _t(isActivity === false ? 'paymentXRPPage.unactivated' : 'paymentXRPPage.unconfirmed')
    return (
      <>
        {super._renderTokenAddressString()}
        {!isActivity && <small className="tag">{flag}</small>}
      </>
    )
  }
}

export class TokenHomePage_TRX extends SharedAccountHome {
  protected override readonly unfinishedChange = APP_EVENT.multiKeyTRXUnTransactionChange

  /** The multi-key account that the coin is, or that holds it. */
  private get account(): MultiKeyTRX | undefined {
    return this.props.wallet.HoldingChainCoinMultiKeyTrx.find(({ Address }) => Address === this.Token.Address)
  }
  override _refreshOtherInfos(): void {
    void this.getMultiKeyTRXPermission()
  }
  /** An account may have been activated from another phone, or the last answer was late. */
  async getMultiKeyTRXPermission(): Promise<void> {
    const { account } = this
    const wasActive = account?.isActivity
    try {
      if ((await account?.checkActivation()) !== wasActive) this.refreshPage()
    } catch (error) {
      console.log('getAccountPermission is error', error)
    }
  }

  override _TopRightMenuCells(): MenuRow[] {
    const { wallet, token: coin } = this.props
    const isOffered = this.isHDWallet() && isNamed(coin, 'TRX') && AppConfig.isSupportMultiKeyTRX
    const create = {
      icon: Users,
      text: _t('MultiKeyTRX.createPageTitle'),
      run: () => UIMgr.push('CreateMultiKeyTRXPage', { pageParams: { wallet, address: coin.ShowAddress, coin } }),
    }
    return [...this.baseTokenMenuCells(), ...(isOffered ? [create] : [])]
  }

  private get isWaitingForActivation(): boolean {
    return isMultiKeyTRX(this.Token) && !this.Token.isActivity
  }
  override _renderTokenAddressString(): ReactNode {
    return (
      <>
        {super._renderTokenAddressString()}
        {(this.isWaitingForActivation || this.paymentButtonDisable()) && (
          <small className="tag">{_t('MultiKeyTRX.unActivation')}</small>
        )}
      </>
    )
  }
  protected override paymentButtonTitle(): string {
    return this.isWaitingForActivation ? _t('MultiKeyTRX.activation') : super.paymentButtonTitle()
  }
  /** Tokens of an account of several keys move once the account is activated. */
  override paymentButtonDisable(): boolean {
    return this.Token.isMultiKeyTRC20 && !this.account?.isActivity
  }
  protected override openPayment(): void {
    if (!this.isWaitingForActivation) return super.openPayment()
    this.runInCurrentScene(() => {
      if (BigNumber(this.Token.Balance.defaultUnit).lt(ACTIVATION_FEE))
        this.showAlert(_t('MultiKeyTRX.activationTitle'), _t('MultiKeyTRX.activationTip'))
      else UIMgr.push('ActivityMultiKeyTRXPage', { token: this.account! })
    })
  }
}
