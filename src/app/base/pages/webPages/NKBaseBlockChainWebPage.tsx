import { Fragment, type ReactNode } from 'react'
import { _t, RedEvave } from '@core/globals'
import { LIMIT, SECOND } from '@core/spans'
import { PROMISE_TIMEOUT, reasonOf } from '@core/tools'
import type { NorvikDAduriToken } from '@nk/blockchain/chain/evm/token'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { isLayerToken } from '@nk/blockchain/coin/kinds'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { refreshForPayment } from '../payment/refreshCoin'
import { isForeignPage, NKBaseWebPage, type WebPageProps } from './NKBaseWebPage'
import { type BtcPayer, BtcTxPopView } from './panels/BtcTxPopView'
import { ETHLikeHashSignPopView } from './panels/ETHLikeHashSignPopView'
import { EthTxPopView } from './panels/EthTxPopView'
import { type TronPayer, TrxTxPopView } from './panels/TrxTxPopView'
import { WalletListPopView } from './panels/WalletListPopView'
import type { PanelProps } from './panels/WebviewBasePopView'
import type { HashSignData, PanelCallback, PaymentInfo, RelatedCoins, SignedHash, SignedPayment } from './requests'
import { USER_CANCEL } from './requests'
import { sendForSite } from './sendForSite'

export interface BlockChainWebPageProps extends WebPageProps {
  /** Whether a payment refreshes its coin first. */
  needUpdateWallet?: boolean
}

type Paid = PanelCallback<SignedPayment>
/** So long after a refusal or a failure the user is left in peace. */
const PEACE = 3 * SECOND

type ReceiptCallback = (error: boolean, message: string, data: unknown) => void

/** What the fee rests on. Without new prices the last ones will do. */
async function refreshFees(token: BlockChainCoin): Promise<void> {
  const { GasToken, BelongToChain } = token
  const prices = RedEvave.RecommendedGasPricesHelper.updateRecommendGasPricesOfChain(BelongToChain).catch(
    (error: unknown) => console.log('updateRecommendGasPricesOfChain error: ', error),
  )
  if (token.isNorvikDAduriToken && GasToken !== token)
    await GasToken?.getBalance().catch((error: unknown) => {
      throw new Error(`update balance error: ${reasonOf(error)}`)
    })
  await prices
}

function whyNoFee(token: BlockChainCoin): string | null {
  if (isLayerToken(token)) return token.BelongBTC?.isEnoughGasFee() ? null : 'Not enough BTC for transaction fee.'
  if (!token.isNorvikDAduriToken && !token.isGasToken) return null
  if (!token.GasToken) return 'Can not update gas token balance.'
  return token.GasToken.isEnoughGasFee() ? null : 'Not enough balance for gas fee.'
}

/** A web page that asks the wallet for things. It reaches the user through one panel at a time. */
export abstract class NKBaseBlockChainWebPage<
  P extends BlockChainWebPageProps = BlockChainWebPageProps,
> extends NKBaseWebPage<P> {
  currentWallet: WalletAccount | null =
    this.validWalletAccounts.find(({ WalletID }) => WalletID === RedEvave.CurrentWallet?.WalletID) ??
    this.validWalletAccounts[0] ??
    null
  private askingOrigin = ''
  private leaving = new AbortController()
  private panelCount = 0
  /** Settles when the last payment is out, or is not to go. */
  private sending: Promise<unknown> = Promise.resolve()
  private readonly refreshes = new Map<BlockChainCoin, Promise<void>>()
  private peaceUntil = 0
  private skipWaiting: (() => void) | null = null

  get validWalletAccounts(): WalletAccount[] {
    return RedEvave.WalletMgr.WalletAccounts.filter(({ HoldingChainCoinETH }) => HoldingChainCoinETH)
  }

  // Who asks

  protected abstract onSiteMessage(text: string, origin: string): void

  override onReceiveWebMessage(text: string, origin: string): void {
    if (!isForeignPage(origin)) return
    // A browser tells of a navigation only when it has ended
    if (origin !== this.askingOrigin) this.endVisit()
    this.askingOrigin = origin
    this.onSiteMessage(text, origin)
  }

  /** Aborts when the web page that shows now goes: what it has asked for ends like a cancel. */
  get visit(): AbortSignal {
    return this.leaving.signal
  }
  private endVisit(): void {
    this.leaving.abort(new Error(USER_CANCEL))
    this.leaving = new AbortController()
    this.skipWaiting?.()
    this.onPopViewCancel?.()
  }
  protected override onWebViewLoadStart(): void {
    this.endVisit()
  }
  override componentWillUnmount(): void {
    this.endVisit()
    super.componentWillUnmount()
  }

  /** Settles once a request may reach the user. Of those that wait for it the newest stays, and the others are refused. */
  private async turn(): Promise<void> {
    this.skipWaiting?.()
    while (this.peaceUntil > Date.now()) {
      await new Promise<void>((resolve, reject) => {
        this.skipWaiting = () => reject(new Error(USER_CANCEL))
        this.runDelay(resolve, this.peaceUntil - Date.now())
      })
      this.skipWaiting = null
    }
  }
  private leaveInPeace(): void {
    this.peaceUntil = Date.now() + PEACE
  }

  // Panels

  private openPanel<T>(...panel: Parameters<typeof this.showPanel<T>>): void {
    const [, callback] = panel
    this.turn().then(
      () => this.showPanel(...panel),
      () => callback(true, USER_CANCEL),
    )
  }
  /** A panel answers once and then closes. The one whose place it takes answers as cancelled. */
  private showPanel<T>(
    currentWallet: WalletAccount | null,
    callback: PanelCallback<T>,
    draw: (panel: PanelProps<T>) => ReactNode,
  ): void {
    const changedAt = this.onPopViewCancel ? Date.now() : null
    this.onPopViewCancel?.()
    let isAnswered = false
    const isOpen = () => this.onPopViewCancel === cancel
    const onNeedPopViewOut = () => {
      if (!isOpen()) return
      this.onPopViewCancel = null
      this.popViewOut()
    }
    const answer: PanelCallback<T> = (...result) => {
      onNeedPopViewOut()
      if (isAnswered) return
      isAnswered = true
      if (result[0]) this.leaveInPeace()
      callback(...result)
    }
    const cancel = () => answer(true, USER_CANCEL)
    const asker = { host: URL.parse(this.askingOrigin)?.host ?? '', title: this.state.nativeTitle }
    const panel = draw({ currentWallet, asker, changedAt, callback: answer, isOpen, onNeedPopViewOut })
    this.onPopViewCancel = cancel
    this.PopViewPage = <Fragment key={++this.panelCount}>{panel}</Fragment>
    this.popViewIn()
  }

  popWalletListView(
    walletList: readonly WalletAccount[] = RedEvave.WalletMgr.WalletAccounts,
    showTokenList: RelatedCoins = {},
    onSelectedWallet: PanelCallback<WalletAccount> = () => {},
    invalidWalletList: readonly WalletAccount[] = [],
  ): void {
    const lists = { walletList, invalidWalletList, showTokenList }
    this.openPanel(this.currentWallet, onSelectedWallet, (panel) => <WalletListPopView {...panel} {...lists} />)
  }
  popETHLikeHashSignViewIn(wallet: WalletAccount, data: HashSignData, callback: PanelCallback<SignedHash[]>): void {
    this.openPanel(wallet, callback, (panel) => <ETHLikeHashSignPopView {...panel} hashSignData={data} />)
  }
  popBtcTxViewIn(wallet: WalletAccount, txInfo: PaymentInfo<BtcPayer>, callback: Paid): void {
    this.openPanel(wallet, callback, (panel) => <BtcTxPopView {...panel} txInfo={txInfo} />)
  }
  popEthTxViewIn(wallet: WalletAccount, txInfo: PaymentInfo<NorvikDAduriToken>, callback: Paid): void {
    this.openPanel(wallet, callback, (panel) => <EthTxPopView {...panel} txInfo={txInfo} />)
  }
  popTrxTxViewIn(wallet: WalletAccount, txInfo: PaymentInfo<TronPayer>, callback: Paid): void {
    this.openPanel(wallet, callback, (panel) => <TrxTxPopView {...panel} txInfo={txInfo} />)
  }

  // Before and after a panel

  /** Refreshes all that a panel works with. Rejects with the answer for the web page, also when that has closed. */
  async updateCoinBalanceInfo(token: BlockChainCoin): Promise<void> {
    const { visit } = this
    await this.turn()
    await this.sending // it changes the nonce and what can be spent
    try {
      await this.refresh(token)
      visit.throwIfAborted()
      const lack = whyNoFee(token)
      if (lack) throw new Error(lack)
    } catch (error) {
      this.leaveInPeace()
      throw error === PROMISE_TIMEOUT ? new Error('update info timeout.') : error
    }
  }
  /** Requests share a running refresh: a flood of them would fill the queue that the whole wallet's requests wait in. */
  private refresh(token: BlockChainCoin): Promise<void> {
    const running = this.refreshes.get(token)
    if (running) return running
    for (const coin of [token, token.GasToken]) coin?.expectNewBalance()
    const refreshed = refreshForPayment(token).then(() => refreshFees(token))
    const started = this.waitOpenly(refreshed, _t('coinPage.updateInfo'), LIMIT.usual)
    started
      .catch((error: unknown) => this.tellFailure(error === PROMISE_TIMEOUT ? 'updateTimeOut' : 'updateBalanceFail'))
      .finally(() => this.refreshes.delete(token))
    this.refreshes.set(token, started)
    return started
  }

  private tellFailure(text: 'updateTimeOut' | 'updateBalanceFail'): void {
    void this.waitOpenly(this.pause(PEACE), _t(`coinPage.${text}`))
  }

  async updateBalanceThenAction(token: BlockChainCoin, action: () => void, onFail: (reason: unknown) => void) {
    const { visit } = this
    try {
      if (this.props.needUpdateWallet ?? true) await this.updateCoinBalanceInfo(token)
      await this.pause(100)
      visit.throwIfAborted()
    } catch (error) {
      return onFail(error)
    }
    action()
  }

  /** @param visit that of the request */
  sendSignedTransaction(transaction: BlockchainTransaction, visit: AbortSignal): Promise<void> {
    const sent = this.sending.then(() => sendForSite(this, transaction, visit))
    this.sending = Promise.allSettled([sent])
    return sent
  }

  // Receipts

  ethTxReceiptCallback: ReceiptCallback = () => {}
  btcTxReceiptCallback: ReceiptCallback = () => {}
  tavTxReceiptCallback: ReceiptCallback = () => {}
  tavTestTxReceiptCallback: ReceiptCallback = () => {}

  queryEthTxReceipt(hash: string): void {
    this.queryReceipt('EthNetwork', hash, this.ethTxReceiptCallback)
  }
  queryBtcTxReceipt(hash: string): void {
    this.queryReceipt('BtcNetwork', hash, this.btcTxReceiptCallback)
  }
  queryTavTxReceipt(hash: string): void {
    this.queryReceipt('TavNetwork', hash, this.tavTxReceiptCallback)
  }
  queryTavTestTxReceipt(hash: string): void {
    this.queryReceipt('TavTestNetwork', hash, this.tavTestTxReceiptCallback)
  }
  private queryReceipt(line: `${'Eth' | 'Btc' | 'Tav' | 'TavTest'}Network`, hash: string, report: ReceiptCallback) {
    const client = this.currentWallet?.[line]?.Network
    if (!client) return report(true, `${line} === null`, hash)
    client.getTransaction(hash, ({ error, msg = '', data }) =>
      error ? report(true, msg, hash) : report(false, 'Success', data),
    )
  }
}
