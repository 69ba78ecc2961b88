import { Button } from 'antd-mobile'
import { ScanLine } from 'lucide-react'
import { createRef, type ReactNode } from 'react'
import { agrees } from '@core/agrees'
import { BigNumber } from '@core/bigNumber'
import { APP_EVENT, sendAppEvent } from '@core/events'
import { fieldsOf, textOf } from '@core/fields'
import { _t, BlockchainDef, RedEvave } from '@core/globals'
import { Tools } from '@core/tools'
import { addressInLink, plainAddress } from '@core/plainAddress'
import { LIMIT, MINUTE } from '@core/spans'
import { imageOfChain } from '@nk/blockchain/chain/blockchainTools'
import { createTransactionFromQRCodeTxObj, type SignedTxInfo } from '@nk/blockchain/chain/signedOutside'
import { isNamed } from '@nk/blockchain/coin/blockchainCoinTools'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { BlockchainTransaction, Crystal, SendReply } from '@nk/blockchain/coin/BlockchainTransaction'
import { type Nonces, standingOf } from '@nk/blockchain/payment/nonces'
import { isTooCheap } from '@nk/blockchain/payment/isReason'
import { mayBeOut } from '@nk/blockchain/payment/journals'
import { payingCoin, SEND_STEP, type SendOptions, sendPayment } from '@nk/blockchain/payment/send'
import { isNft } from '@nk/blockchain/wallet/NFTHolder'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import type { T2TDexOrderBase } from '@function_module/exchange'
import { NavBarPage } from '../../ui/BasePage'
import { Address, Call } from '../../ui/Address'
import { CallCard, callInWords } from '../../ui/callInWords'
import { Amount, CoinIcon, keyTypeOf } from '../../ui/figures'
import { SystemBack, UIMgr } from '../../ui/navigation/navigation'
import { showRest } from '../../ui/showRest'
import { whyRefused, withReason } from '../../ui/whyRefused'
import { coinRoute } from '../home/coinRoute'
import type { CommonScanResult } from '../qr/QRCodeCommonScannerPage'
import { NFTImageComp } from '../token/NFTImageComp'
import { findExchangeOrder } from '../transaction/exchangeOrder'
import { RowView } from '../transaction/parts'
import { CostCard } from './CostCard'
import { confirmSending } from './questions'
import { ToldDecimals } from './ToldDecimals'
import './payment.css'

interface Props extends CommonScanResult {
  Transaction?: BlockchainTransaction
  /** As an offline device's code gives it. Only `takeSigned` compares an answer with what was asked for. */
  TransactionInfo?: SignedTxInfo
  /** Takes the result in place of the way back to the wallet tab. */
  PopBackFunc?(result: { error: false; message: string; data: BlockchainTransaction }): void
}
interface State {
  WillSendTransaction: BlockchainTransaction | null
}
type Done = (reply: SendReply) => void

/** An exchange's order goes to each server of its service before, and one of them may hang. */
const ORDER_LIMIT = MINUTE

/** Of a payment that goes out again: its exchange may have ended the order. One that can't be asked holds up nothing. */
async function whyEnded(transaction: BlockchainTransaction): Promise<string | null> {
  await Tools.timeoutForPromise(
    findExchangeOrder(transaction, () => {}, true),
    LIMIT.quick,
  ).catch(() => {})
  const order = transaction.T2TDExchangeOrder
  return order?.stage === 'ended' ? order.statusToString() : null
}

/** The last look at a signed payment, and its way to the network. Every payment of every chain ends here. */
export class SendTransactionPage<P = object> extends NavBarPage<Props & P, State> {
  override state: State = { WillSendTransaction: null }
  transactionWallet: WalletAccount | null = null
  isSendingTransaction = false
  /** How far the running send got: the message after a time-out tells it. */
  sendingStepCode = 0
  waitScanSendToAddress = false
  /** Whether it may wait in the pool behind transactions that are not mined yet. */
  protected readonly takesLaterNonce: boolean = false
  private watchdog?: number
  /** Counts the sends: one that was given up may not go on when its answer comes at last. */
  private run = 0
  private isDone = false
  /** Its details, from which it was handed in again, show a payment that may be gone now. */
  private wasListed = false
  private readonly content = createRef<HTMLDivElement>()

  override componentDidMount(): void {
    super.componentDidMount()
    const { Transaction, TransactionInfo } = this.props
    const transaction = Transaction ?? (TransactionInfo ? createTransactionFromQRCodeTxObj(TransactionInfo) : null)
    if (!transaction) return void this.runDelay(() => UIMgr.pop(), 500)
    this.transactionWallet = this._ourWallet(transaction.WalletID)
    this.setState({ WillSendTransaction: transaction })
  }
  override componentDidUpdate(before: Props): void {
    const { QRCodeCommonScanData: text, forceUpdateNumber } = this.props
    if (forceUpdateNumber !== before.forceUpdateNumber) this._dealTheQRCodeReturn(text ?? null)
  }

  override componentWillUnmount(): void {
    super.componentWillUnmount()
    this.run = 0 // a user who leaves before the broadcast has not paid
  }

  _ourWallet(id: string | null): WalletAccount | null {
    return RedEvave.walletWithID(id)
  }
  _txToken(transaction: BlockchainTransaction): BlockChainCoin | null {
    return payingCoin(transaction)
  }
  _checkTxDuplicate(transaction: BlockchainTransaction): BlockchainTransaction | null {
    return (this.transactionWallet && this._txToken(transaction)?.transactionInSaveList(transaction)) ?? null
  }

  protected get mayBeOut(): boolean {
    const transaction = this.state.WillSendTransaction
    return !!transaction && mayBeOut(transaction)
  }
  /** The form below would pay a second time what may be on its way already. */
  override pagePopBack(): void {
    if (this.mayBeOut || this.wasListed) UIMgr.popTo('tabAssessmentHome')
    else super.pagePopBack()
  }

  // The steps of a send

  private beginSending(): void {
    this.isSendingTransaction = true
    this.showActivityToast(_t('sendTxPage.sendingTx'))
    this.cleanDelayTimer(this.watchdog)
    const limit = this.state.WillSendTransaction?.T2TExchangeOrder ? ORDER_LIMIT : LIMIT.long
    this.watchdog = this.runDelay(() => this.giveUp(), limit)
  }
  /** What is on its way can't be called back; all before it can. */
  private giveUp(): void {
    if (!this.endSending()) return
    const code = `(sc${this.sendingStepCode})`
    if (this.mayBeOut) return this._sendTxErrorAlert(_t('sendTxPage.sendTimeout') + code, _t('sendTxPage.unclear'))
    this.run += 1
    this.sayNoAnswer(code)
  }
  /** False when somebody else has ended it before. */
  protected endSending(): boolean {
    const wasSending = this.isSendingTransaction
    this.isSendingTransaction = false
    this.cleanDelayTimer(this.watchdog)
    if (wasSending) this.hideActivityToast()
    return wasSending
  }

  /** The payment is out: the button sends no more. */
  protected finish(): void {
    this.endSending()
    this.isDone = true
  }

  _onSendTransactionButtonClicked(): void {
    const transaction = this.state.WillSendTransaction
    if (!transaction || this.isSendingTransaction || this.isDone) return
    this.sendingStepCode = 0
    this.run += 1
    this.beginSending()
    void this.checkAndSend(transaction)
  }
  private async checkAndSend(transaction: BlockchainTransaction): Promise<void> {
    const { run } = this
    const known = this._checkTxDuplicate(transaction)
    if (known && known.ConfirmBlock > 0) return this.sayListed(known)
    const wasHandedIn = !!known || this.mayBeOut
    const nonces = transaction.SendParams.checkNonce && !wasHandedIn ? await this.checkNonce(transaction) : null
    if (run !== this.run) return
    if (typeof nonces === 'string') return this._sendTxErrorAlert(`${_t('sendTxPage.verifyFail')}: ${nonces}`)
    if (nonces) this.beginSending() // anew: a slow line needs its time for the payment
    const ask: typeof agrees = async (...question) => {
      this.endSending() // no limit runs while the user thinks
      const goesOn = await agrees(...question)
      if (goesOn) this.beginSending()
      return goesOn
    }
    if (!(await confirmSending(transaction, { wasHandedIn, nonces, ask }))) return this.pagePopBack()
    if (run === this.run) await this._tryToSendTransaction(transaction)
  }
  /** The network's nonces, or why the payment can't be sent. */
  private async checkNonce(transaction: BlockchainTransaction): Promise<Nonces | string> {
    this.sendingStepCode = 1
    const nonces = await transaction.checkNonceForSending?.().catch(() => null)
    if (!nonces) return _t('common.noAnswer')
    this.sendingStepCode = 2
    const standing = standingOf(nonces)
    if (standing !== 'used' && (standing !== 'ahead' || this.takesLaterNonce)) return nonces
    const reason = _t(standing === 'ahead' ? 'sendTxPage.earlierMissing' : 'sendTxPage.nonceDifferent')
    return `${reason}(${nonces.txNonce}vs${nonces.pendingNonce})`
  }

  async _tryToSendTransaction(transaction: BlockchainTransaction): Promise<void> {
    const { run } = this
    const { T2TExchangeOrder: order } = transaction
    const wasHandedIn = this.mayBeOut || !!this._checkTxDuplicate(transaction)
    const isNewOrder = order !== undefined && !wasHandedIn
    const ended = wasHandedIn ? await whyEnded(transaction) : null
    const problem = isNewOrder ? await this.registerOrder(order) : null
    if (run !== this.run) return
    if (ended !== null) return this._sendTxErrorAlert(_t('sendTxPage.noAnswer'), ended)
    if (problem !== null) return this._sendTxErrorAlert(problem)
    await this._sendCoinTransaction(transaction, (reply) => this.sayOutcome(transaction, reply, !isNewOrder))
  }
  private sayOutcome(transaction: BlockchainTransaction, reply: SendReply, showsData: boolean): void {
    const { error, message, data, isUncertain } = reply
    const explained = (text: string) => (showsData && data ? withReason(text, data) : text)
    if (!error) return this._sendTxSuccessAlert(transaction)
    if (isTooCheap(data) && this.isPayableAnew(transaction))
      return this._sendTxErrorAlert(_t('sendTxPage.tooCheap'), _t('coinPage.unconfirmed'))
    if (isUncertain) return this._sendTxErrorAlert(message, _t('sendTxPage.unclear'))
    this._sendTxErrorAlert(explained(message))
  }
  /**
   * The network has dropped it, and the next one takes its place. Not so at the exchange, whose order knows this one; and OKU
   * leaves no fee to choose.
   */
  private isPayableAnew(transaction: BlockchainTransaction): boolean {
    const { state, T2TExchangeOrder, T2TDExchangeOrder } = transaction
    const coin = this._txToken(transaction)
    return state === 'dropped' && !T2TExchangeOrder && !T2TDExchangeOrder && !!coin && !isNamed(coin, 'OKU')
  }
  /** Null, or why the service doesn't take it. */
  private async registerOrder(order: T2TDexOrderBase | null): Promise<string | null> {
    if (!order) return 'Miss t2t order in transaction.'
    this.sendingStepCode = 3
    return new Promise((resolve) =>
      this._sendT2TExchangeOrder(order, ({ error, message }) => resolve(error ? whyRefused(message) : null)),
    )
  }
  /** The service must know the order before the payment arrives. */
  _sendT2TExchangeOrder(order: T2TDexOrderBase, callback: (reply: Pick<SendReply, 'error' | 'message'>) => void): void {
    if (order.isOutdated) return callback({ error: true, message: _t('T2TExchange.rateValueExpiryDate') })
    order.notePayment(false)
    order.sendOrder((reply) => {
      if (!reply.error) order.saveToDataBase()
      callback(reply)
    })
  }

  protected send(transaction: BlockchainTransaction, options: SendOptions): Promise<SendReply> {
    return sendPayment(transaction, options)
  }
  async _sendCoinTransaction(transaction: BlockchainTransaction, done: Done = () => {}): Promise<void> {
    const { run } = this
    let wasBroadcast = false
    this.wasListed ||= !this.mayBeOut && !!this._checkTxDuplicate(transaction)
    const order = transaction.T2TExchangeOrder ?? transaction.T2TDExchangeOrder // one from the history knows the latter
    const reply = await this.send(transaction, {
      isWanted: () => run === this.run,
      onStep: (step) => {
        this.sendingStepCode = step
        if (step !== SEND_STEP.broadcasting) return
        wasBroadcast = true
        order?.notePayment(true) // the payment is on disk: an app that ends before that has sent none
        this.refreshPage()
      },
    })
    if (reply.error && !reply.isUncertain) order?.notePayment(false)
    const { transactionWallet: wallet } = this
    if (!reply.error && this.didMount && wallet !== RedEvave.CurrentWallet) RedEvave.CurrentWallet = wallet
    if (wasBroadcast || run === this.run) done(reply)
  }

  _sendTxSuccessAlert(transaction: BlockchainTransaction): void {
    if (!this.didMount) return sendAppEvent(APP_EVENT.hadSendTransaction, transaction)
    this.finish()
    this.toastMessage(_t('sendTxPage.sendSuccess'), 1000)
    const { PopBackFunc } = this.props
    // Not the page's own timers: it is gone before the second one
    setTimeout(() => {
      if (PopBackFunc) return PopBackFunc({ error: false, message: 'send success', data: transaction })
      if (this.didMount) this.popToPage('tabAssessmentHome')
      setTimeout(() => sendAppEvent(APP_EVENT.hadSendTransaction, transaction), 300)
    }, 1100)
  }
  /** Under "Not sent" the user would pay the bill in another way. */
  private sayListed({ ReceiptStatus }: BlockchainTransaction): void {
    const hasFailed = ReceiptStatus === BlockchainDef.TX_RECEIPT_STATUS.FAIL
    if (hasFailed) this._sendTxErrorAlert(_t('sendTxPage.hadFailed'), _t('coinPage.txFailed'))
    else this._sendTxErrorAlert(_t('sendTxPage.duplicateSendTx'), _t('sendTxPage.sendSuccess'), () => this.showCoin())
  }
  /** Its home lists the payment. */
  private showCoin(): void {
    const { transactionWallet: wallet } = this
    const coin = this._txToken(this.state.WillSendTransaction!)
    UIMgr.popTo(wallet && coin ? coinRoute(wallet, coin) : 'tabAssessmentHome')
  }
  private sayNoAnswer(...code: string[]): void {
    this._sendTxErrorAlert([`${_t('sendTxPage.verifyFail')}: ${_t('common.noAnswer')}`, ...code].join(' '))
  }
  _sendTxErrorAlert(text: string, title = _t('sendTxPage.notSent'), onPress?: () => void): void {
    this.endSending()
    this.showAlert(title, text, { text: _t('common.ok'), onPress })
  }

  // The receiver's address once more, from another source

  _onOpenConfirmOutAddrButtonClicked(): void {
    this.waitScanSendToAddress = true
    this.pushPage('QRCodeCommonScannerPage')
  }
  _dealTheQRCodeReturn(text: string | null): void {
    const waits = this.waitScanSendToAddress
    this.waitScanSendToAddress = false
    if (!waits || text === null) return
    const address = textOf(fieldsOf(Tools.JSONParse(text)).address) || plainAddress(text)
    const receiver = this.state.WillSendTransaction?.ShowToAddress
    if ([address, addressInLink(address)].some((one) => Tools.isSameAddress(one, receiver)))
      return this.showAlert(_t('sendTxPage.correctAddress'), _t('sendTxPage.correctAddressMsg'), { text: 'OK' })
    const scanned = Tools.ellipsizeStrMiddle(text, 60, 40)
    const message = _t('sendTxPage.incorrectAddressMsg1') + scanned + _t('sendTxPage.incorrectAddressMsg2')
    this.showAlert(_t('sendTxPage.incorrectAddress'), message, { text: _t('sendTxPage.incorrectAlertButton') })
  }

  // The screen

  override renderNavigationTitle(): ReactNode {
    return this.props.navTitle ?? _t('sendTxPage.title')
  }
  override renderPage(): ReactNode {
    const transaction = this.state.WillSendTransaction
    if (!transaction) return null
    return (
      <div ref={this.content}>
        {(this.mayBeOut || this.wasListed) && <SystemBack to={() => this.pagePopBack()} />}
        {transaction.isNFTTransaction ? this._renderSendNFTView(transaction) : this._renderCommonTxView(transaction)}
      </div>
    )
  }
  /** Fee and total stand in the last card. */
  private sendWhatWasSeen(): void {
    if (!showRest(this.content.current?.lastElementChild)) this._onSendTransactionButtonClicked()
  }
  override renderFoot(): ReactNode {
    if (!this.state.WillSendTransaction) return null
    return (
      <Button block color="primary" onClick={() => this.sendWhatWasSeen()}>
        {_t('sendTxPage.sendTx')}
      </Button>
    )
  }

  _renderCommonTxView(transaction: BlockchainTransaction & { ContractData?: string | null }): ReactNode {
    const coin = this._txToken(transaction)
    const amount = transaction.AmountString(transaction.spendsOutputs ? coin?.Address : undefined).defaultUnit
    const { TokenSymbol, BelongToChain } = transaction
    return (
      <>
        <div className="card center">
          <CoinIcon
            big
            image={coin?.ShowIcon ?? imageOfChain(BelongToChain)}
            symbol={TokenSymbol}
            chain={coin?.Contract && imageOfChain(BelongToChain)}
          />
          <Amount text={amount} size="hero" />
          <small>{[TokenSymbol, coin && keyTypeOf(coin)].filter(Boolean).join(' · ')}</small>
        </div>
        {coin?.isGasToken && (
          <CallCard words={callInWords(coin, transaction.ToAddress ?? '', transaction.ContractData)} />
        )}
        <ToldDecimals coin={coin} units={transaction.Amount} />
        {this.renderParties(transaction)}
        {this.renderReference(transaction)}
        {this.renderListener(transaction)}
        <CostCard transaction={transaction} coin={coin} amount={amount} />
        {coin?.isGasToken && this.renderCall(transaction)}
      </>
    )
  }
  /** Exchanges know their customers by it: a wrong one loses the money as a wrong address does. */
  private renderReference(transaction: BlockchainTransaction & { DestinationTag?: number; Memo?: string }): ReactNode {
    const { DestinationTag, Memo: memo } = transaction
    if (!DestinationTag && !memo) return null
    return (
      <div className="card">
        <div className="pair">
          <span>{memo ? 'MEMO' : 'Destination Tag'}</span>
          <b>{memo || DestinationTag}</b>
        </div>
      </div>
    )
  }
  /** The server that hears of the payment, since the receiver's code names it. */
  private renderListener({ SendFeedback }: BlockchainTransaction): ReactNode {
    const { Url = '' } = SendFeedback ?? {}
    if (!URL.canParse(Url)) return null
    return (
      <div className="card">
        <div className="pair">
          <span>{_t('sendTxPage.reportedTo')}</span>
          <b>{new URL(Url).host}</b>
        </div>
      </div>
    )
  }
  /** What a payment asks of a contract besides. In a token's payment it is the payment itself. */
  private renderCall({ ContractData: data }: BlockchainTransaction & { ContractData?: string | null }): ReactNode {
    if (!data) return null
    return (
      <div className="card">
        <small>{_t('paymentETHPage.contractData')}</small>
        <Call data={data} />
      </div>
    )
  }
  private renderParties(transaction: BlockchainTransaction): ReactNode {
    return (
      <div className="card parties">
        {this._transFromString(transaction)}
        {this._transToString(transaction)}
        {this._renderConfirmAddrButton(transaction)}
      </div>
    )
  }

  _renderSendNFTView(
    transaction: BlockchainTransaction & { ContractAddress?: string | null; TokenID?: string | null },
  ): ReactNode {
    const nft = this._txToken(transaction)
    if (!isNft(nft)) return null
    const count = transaction.AmountString().defaultUnit
    return (
      <>
        <div className="card center">
          <NFTImageComp nftoken={nft} />
          {nft.isNorvikDAduriRC1155Token && <Amount text={count} size="hero" />}
          <b>{Tools.ellipsizeStrMiddle(nft.Name ?? '', 8, 8)}</b>
        </div>
        {/* Anybody can give another one the same name and picture */}
        <div className="card">
          <small>{_t('NFTPage.contractAddress')}</small>
          <Address text={transaction.ContractAddress ?? ''} />
          <RowView title={_t('NFTPage.tokenID')} value={BigInt(transaction.TokenID ?? 0).toString()} />
        </div>
        {this.renderParties(transaction)}
        <CostCard transaction={transaction} coin={nft} />
      </>
    )
  }

  _transFromString(transaction: BlockchainTransaction): ReactNode {
    const { transactionWallet: wallet } = this
    const { InputCrystals = [] } = transaction
    return (
      <>
        <small>
          {_t('sendTxPage.sendFrom')} {wallet ? <bdi>{wallet.Name}</bdi> : _t('sendTxPage.unbindWallet')}
        </small>
        {transaction.spendsOutputs ? (
          this.renderCrystals(transaction, InputCrystals)
        ) : (
          <Address text={transaction.ShowFromAddress} />
        )}
      </>
    )
  }
  _transToString(transaction: BlockchainTransaction): ReactNode {
    const outputs = transaction.OutputCrystals?.filter(({ Change }) => !Change) ?? []
    return (
      <>
        <small>{_t('sendTxPage.sendTo')}</small>
        {transaction.spendsOutputs ? (
          this.renderCrystals(transaction, outputs)
        ) : (
          <Address text={this.toAddressShowing(transaction.ShowToAddress)} />
        )}
      </>
    )
  }
  toAddressShowing(address: string): string {
    return address
  }

  /** Each address once, with what it gives or gets. */
  private renderCrystals(transaction: BlockchainTransaction, crystals: readonly Crystal[]): ReactNode {
    const owners = [...new Set(crystals.map(({ OwnerAddress }) => OwnerAddress ?? ''))]
    return owners.map((owner) => {
      const own = crystals.filter(({ OwnerAddress }) => OwnerAddress === owner)
      const sum = own.reduce((all, { Value }) => all.plus(Value.defaultUnit ?? 0), BigNumber(0))
      return (
        <div key={owner}>
          {this._showAddressForTxType(transaction, owner)
            .split(' ')
            .map((form) => (
              <Address key={form} text={form} />
            ))}
          {owners.length > 1 && sum.gt(0) && (
            <small>
              <Amount text={sum.toFixed()} unit={transaction.TokenSymbol} />
            </small>
          )}
        </div>
      )
    })
  }
  _showAddressForTxType({ chain }: BlockchainTransaction, address: string): string {
    const forms = address ? chain.util?.addressForms?.(address) : undefined
    return forms ? `${forms.legacy} (${forms.cash})` : address
  }

  _renderConfirmAddrButton(transaction: BlockchainTransaction): ReactNode {
    if (transaction.T2TExchangeOrder || transaction.T2TDExchangeOrder || transaction.spendsOutputs) return null
    return (
      <button type="button" className="link" onClick={() => this._onOpenConfirmOutAddrButtonClicked()}>
        <ScanLine />
        {_t('sendTxPage.checkReceiptAddress')}
      </button>
    )
  }
}
