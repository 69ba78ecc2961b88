import { Button } from 'antd-mobile'
import { RefreshCw, ScanLine, Trash2 } from 'lucide-react'
import type { ReactNode } from 'react'
import { _t } from '@core/globals'
import { reasonOf, Tools } from '@core/tools'
import { NorvikQRCodeAction, type ParsedMessage } from '@coldwallet/qr/coder'
import { chainAddressToHumanAddress } from '@nk/blockchain/chain/blockchainTools'
import type { NorvikDAduriMultisigExecTransaction as ExecTransaction } from '@nk/blockchain/chain/evm/contractTx'
import { isCall } from '@nk/blockchain/payment/similar'
import type { PartnerSign } from '@nk/blockchain/multisig/multisigTxOrder'
import type { NorvikDAduriMultisigTxOrder as Order, OrderCheck, SignResult } from '@nk/blockchain/multisig/order'
import type { PartnerWallet, PayWallet } from '@nk/blockchain/multisig/partners'
import type { TextKey } from '../../texts'
import { IconButton } from '../../ui/controls'
import { Address } from '../../ui/Address'
import { PullRefresh } from '../../ui/lists/PullRefresh'
import { confirmPayment, confirmSending } from '../payment/questions'
import { highestFeeOf } from '../payment/signing'
import { AnswerQRPage } from '../qr/AnswerQRPage'
import type { QRCodePageState } from '../qr/BaseQRCodePage'
import { toastFailure } from './failure'
import { Fact, Section, Verdict } from './parts'
import { CHECK_LIMIT, chooseWallet, Codes, passwordOf, signAsPartner } from './signing'
import { whyCallFailed, whyFailed } from '../../ui/whyFailed'

/** The order is sent from the end of the page; what became of it stands at the top. */
function showTop(card: HTMLElement | null): void {
  card?.closest('.body')?.scrollTo({ top: 0 })
}

/** What the chain last said about an order that has not been carried out. */
export interface Standing {
  readonly isInsufficientBalance: boolean
  /** The contract's. */
  readonly currentNonce: number
}

/** What the signatures are collected for. */
export interface CollectionSubject {
  readonly order: Order
  readonly title: string
  /** Asked before `remove`. */
  readonly deleteQuestion: readonly [title: string, message: string]
  renderInfo(standing: Standing): ReactNode
  /** The request to the partners who have not signed yet. */
  encode(): string[]
  /** The network has taken the call that carries the order out, or may have. */
  onSent?(transaction: ExecTransaction): void
  remove(): void
}

interface State extends QRCodePageState, Standing {
  refreshing: boolean
  /** The order's call went out long ago, and the server doesn't know it. */
  isExecLost: boolean
}

/** Gathers the partners' signatures of an order, from this phone and by codes from others, and has a wallet send it. */
export abstract class SignatureCollectionPage<P> extends AnswerQRPage<P, State> {
  override state: State = {
    qrCodeCurrentPage: 0,
    refreshing: false,
    isInsufficientBalance: false,
    currentNonce: 0,
    isExecLost: false,
  }

  protected abstract readonly subject: CollectionSubject

  private get order(): Order {
    return this.subject.order
  }
  /** A second call with the same signatures can't pay twice: the contract's nonce lets only one pass. */
  private get isOpen(): boolean {
    return !this.order.ExecTransaction || this.order.hasExecFailed || this.state.isExecLost
  }
  protected encode(): string[] {
    return this.subject.encode()
  }

  override componentDidMount(): void {
    super.componentDidMount()
    this.runDelay(() => void this._checkTransactionValidAndWarning(), 200)
  }

  // What the chain says

  /** Null for an order that is on its way or done. */
  private async askChain(): Promise<OrderCheck | null> {
    const { order } = this
    if (order.ExecTransaction) {
      const isExecLost = await order.askIfExecLost()
      this.setState({ isExecLost })
      if (!isExecLost && !order.hasExecFailed) return null
    }
    const check = await order.checkTransactionValid()
    this.setState({
      isInsufficientBalance: !!check.reason.InsufficientBalance,
      currentNonce: order.MultisigAccount?.Nonce ?? 0,
    })
    return check
  }
  /** `then` gets the answer, also one that comes after the time limit. */
  async refreshOrderInfo(busy?: string, then?: (check: OrderCheck | null) => void): Promise<void> {
    this.setState({ refreshing: true })
    try {
      const check = await this.waitFor(this.askChain(), { busy, limit: CHECK_LIMIT, late: then })
      then?.(check)
    } catch (error) {
      toastFailure(this, error)
    } finally {
      this.setState({ refreshing: false })
    }
  }

  _checkTransactionValidAndWarning(): Promise<void> {
    const busy = this.order.ExecTransaction ? undefined : _t('common.refreshing')
    return this.refreshOrderInfo(busy, (check) => this.warnOf(check))
  }
  private warnOf(check: OrderCheck | null): void {
    if (!check || !this.didMount) return
    if (check.reason.InsufficientBalance)
      this.showAlert(_t('common.warning'), _t('MultisigEToken.insufficientBalanceWarning'))
    else if (check.reason.DifferentNonce)
      this.showAlert(
        _t('common.warning'),
        _t('MultisigEToken.invalidNonceWarning'),
        { text: _t('common.cancel'), style: 'cancel' },
        { text: _t('MultisigEToken.resetTxNonce'), onPress: () => void this._resetOrderNonce(this.state.currentNonce) },
        { text: _t('MultisigEToken.deleteOrder'), style: 'destructive', onPress: () => this._deleteTxOrder() },
      )
  }

  async _resetOrderNonce(nonce: number): Promise<void> {
    try {
      await this.waitFor(this.order.resetTxNonceValue(nonce), { busy: _t('common.refreshing') })
    } catch (error) {
      return this.showAlert(_t('common.error'), whyFailed(error))
    }
    this.setState({ isExecLost: false })
    this.encodeAgain()
    await this.refreshOrderInfo()
  }

  // Signatures

  protected _dealTheQRCodeReturn({ action, data }: ParsedMessage): void {
    const result = action === NorvikQRCodeAction.ResponseSigDAduriMultisigTx ? (data as SignResult | null) : null
    if (result && this.order.isSignedBy(result)) this.record(result)
    else this.showAlert(_t('MultisigEToken.invalidData'))
  }
  private record(result: SignResult): void {
    this.order.recordPartnerSign(result)
    this.encodeAgain()
  }

  /** The partners on this phone who have not signed. A second signature would change nothing. */
  private get openWallets(): PartnerWallet[] {
    const { order } = this
    const isOpen = (address: string) => order.NeedSigner.some((other) => Tools.isSameAddress(other, address))
    return order.getPartnerWallets().filter(({ Partner }) => isOpen(Partner.Address))
  }
  onSignOrderButtonClicked(): void {
    signAsPartner(this, this.order, this.openWallets, (result) => this.record(result))
  }

  _onDeleteSignButtonClicked(entry: PartnerSign): void {
    this.askToDelete(_t('MultisigEToken.deleteThisSign'), _t('MultisigEToken.deleteThisSignMsg'), () => {
      this.order.removePartnerSign(entry)
      this.encodeAgain()
    })
  }
  private askToDelete(title: string, message: string, onPress: () => void): void {
    this.showAlert(
      title,
      message,
      { text: _t('common.cancel'), style: 'cancel' },
      { text: _t('common.delete'), style: 'destructive', onPress },
    )
  }
  _deleteTxOrder(): void {
    this.subject.remove()
    this.pagePopBack()
  }

  // Carrying it out

  onSendOrderButtonClicked(): void {
    const rows = (this.order.MultisigAccount?.getPayWallets() ?? []).map((entry) => ({
      wallet: entry.PayWallet,
      coin: entry.PayToken,
      choose: () => void this._sendOrderWithWallet(entry),
    }))
    if (rows.length > 0) chooseWallet(this, _t('MultisigEToken.selectPayWallet'), rows)
    else this.showAlert(_t('MultisigEToken.noLocalWalletToPay'), _t('MultisigEToken.noLocalWalletToSendMsg'))
  }

  /** The call is built before the password is asked for, so that the question can name the fee. */
  async _sendOrderWithWallet({ PayWallet: wallet, PayToken }: PayWallet): Promise<void> {
    const { order, subject } = this
    try {
      this.showActivityToast(_t('paymentETHPage.creatingTx'))
      const exec = await order.createExecTransaction(PayToken)
      const nonces = await exec.checkNonceForSending()
      this.hideActivityToast()
      const payment = order.Transaction!
      const isWanted = isCall(payment)
        ? confirmPayment(this, exec, 'call')
        : confirmPayment(this, payment, 'payment', { carrier: exec })
      if (!this.didMount || !(await isWanted) || !(await confirmSending(exec, { nonces, rival: order.rival }))) return
      const password = await passwordOf(this, wallet, highestFeeOf(exec))
      if (password === null) return
      await wallet.signTransaction(exec, password)
      this.showActivityToast(_t('sendTxPage.sendingTx'))
      await order.sendExecTransaction(exec).finally(() => {
        if (order.ExecTransaction !== exec) return
        this.setState({ isExecLost: false })
        subject.onSent?.(exec)
      })
    } catch (error) {
      // Its contract says no more than that: the account may have paid something else since the page was opened
      const isRefused = /revert/i.test(reasonOf(error))
      const check = isRefused && (await this.waitFor(this.askChain(), { limit: CHECK_LIMIT }).catch(() => null))
      this.hideActivityToast()
      if (check && !check.valid) return this.warnOf(check)
      return this.showAlert(_t('common.error'), whyCallFailed(error)) // the account pays the amount
    }
    this.showActivityToast(_t('MultisigEToken.sendSuccess'))
    await this.pause(1200)
    this.hideActivityToast()
    this.lookSoon(() => this.lookForBlock())
    await this.refreshOrderInfo()
  }
  /** Quietly: the user has not asked, so a failure is no news. */
  private lookForBlock(): void {
    const exec = this.order.ExecTransaction
    if (exec && exec.BlockNumber <= 0)
      this.askChain().catch((error: unknown) => console.log('refreshing error: ', error))
  }

  // The screen

  override renderNavigationTitle(): ReactNode {
    return this.subject.title
  }
  override navigationRightButton(): ReactNode {
    return (
      <IconButton
        icon={RefreshCw}
        label={_t('MultisigEToken.refresh')}
        onPress={() => void this.refreshOrderInfo(_t('common.refreshing'))}
      />
    )
  }
  override renderPage(): ReactNode {
    return (
      <PullRefresh onRefresh={() => this.refreshOrderInfo()}>
        {this._renderExecTxInfoView()}
        {this.order.StillNeedSignNumber > 0 && (
          <Codes
            title={_t('MultisigEToken.scanQrCodeToSign')}
            page={this.state.qrCodeCurrentPage}
            total={this.qrCodeTotalPage}
            onMove={(page) => this._moveScrollToPage(page)}
          >
            {this.renderQRCodeScrollView()}
          </Codes>
        )}
        {this.subject.renderInfo(this.state)}
        {this._renderCollectionView()}
      </PullRefresh>
    )
  }

  private _renderCollectionView(): ReactNode {
    const { hadSigned, StillNeedSignNumber: missing } = this.order
    return (
      <>
        <Section title={_t('MultisigEToken.confirmedPartners')} />
        <div className="card signatures">
          {hadSigned.map((entry) => this._renderConfirmedAddrCell(entry))}
          {hadSigned.length === 0 && <p>{_t('MultisigEToken.noOneConfirmed')}</p>}
          {missing > 0 && (
            <>
              <small role="status">{`${_t('MultisigEToken.stillNeed')} ${missing} ${_t('MultisigEToken.morePartnerToConfirm')}`}</small>
              {this.openWallets.length > 0 && (
                <Button block color="primary" fill="outline" onClick={() => this.toScanSignedResultButtonClicked()}>
                  <ScanLine />
                  {_t('MultisigEToken.scanToCollectSign')}
                </Button>
              )}
            </>
          )}
          {missing === 0 && this.isOpen && (
            <Button
              block
              color="primary"
              fill="none"
              disabled={this.state.refreshing}
              onClick={() => this.onSendOrderButtonClicked()}
            >
              {_t('MultisigEToken.signEnoughToSend')}
            </Button>
          )}
        </div>
      </>
    )
  }
  private _renderConfirmedAddrCell(entry: PartnerSign): ReactNode {
    const { MultisigAccount, BelongToChain } = this.order
    const address = chainAddressToHumanAddress(BelongToChain, entry.Address)
    const tag = MultisigAccount?.partnerOfAddress(entry.Address)?.Tag
    return (
      <div key={entry.Address} className="pair">
        <span>
          {tag ? `${tag} (${Tools.ellipsizeStrMiddle(address, 10, 8)})` : Tools.ellipsizeStrMiddle(address, 12, 10)}
        </span>
        {this.isOpen && (
          <IconButton
            icon={Trash2}
            label={_t('MultisigEToken.deleteThisSign')}
            onPress={() => this._onDeleteSignButtonClicked(entry)}
          />
        )}
      </div>
    )
  }

  private _renderExecTxInfoView(): ReactNode {
    const { ExecTransaction: exec, hasExecFailed } = this.order
    if (!exec) return null
    const { Hash, BlockNumber, ConfirmBlock } = exec
    const confirmations =
      ConfirmBlock > 0 ? ` (${_t('txDetailPage_ETH.confirmed').replace('{}', String(ConfirmBlock))})` : ''
    return (
      <>
        {this.isOpen ? (
          <Verdict
            title={_t(hasExecFailed ? 'MultisigEToken.execFailed' : 'MultisigEToken.execLost')}
            text={_t('MultisigEToken.sendAgainMsg')}
          />
        ) : (
          <Section title={_t('MultisigEToken.txHadSend')} />
        )}
        <div key={Hash} ref={showTop} className="card facts">
          <small>{_t('txDetailPage_ETH.txID')}</small>
          <Address text={Hash} />
          <Fact title={_t('txDetailPage_ETH.block')}>
            {BlockNumber > 0 ? BlockNumber + confirmations : _t('coinPage.unconfirmed')}
          </Fact>
        </div>
      </>
    )
  }

  private get nextStep(): { readonly title: TextKey; readonly run: () => void } {
    if (this.order.StillNeedSignNumber === 0)
      return { title: 'MultisigEToken.sendOrder', run: () => this.onSendOrderButtonClicked() }
    if (this.openWallets.length > 0)
      return { title: 'MultisigEToken.signOrder', run: () => this.onSignOrderButtonClicked() }
    return { title: 'MultisigEToken.scanToCollectSign', run: () => this.toScanSignedResultButtonClicked() }
  }
  override renderFoot(): ReactNode {
    const { refreshing } = this.state
    const { title, run } = this.nextStep
    return (
      <>
        <Button
          disabled={refreshing}
          onClick={() => this.askToDelete(...this.subject.deleteQuestion, () => this._deleteTxOrder())}
        >
          {_t('common.delete')}
        </Button>
        {this.isOpen && (
          <Button color="primary" disabled={refreshing} onClick={run}>
            {_t(title)}
          </Button>
        )}
      </>
    )
  }
}
