import { Button } from 'antd-mobile'
import { CircleCheck, Clock3, ScanLine, Trash2 } from 'lucide-react'
import type { ReactNode } from 'react'
import type { ParsedMessage } from '@coldwallet/qr/coder'
import { csWalletQRCoder } from '@coldwallet/qr/cold'
import { type PendingPayment, takeAnswer } from '@coldwallet/qr/sharedAddress'
import { APP_EVENT } from '@core/events'
import { _t } from '@core/globals'
import { LIMIT } from '@core/spans'
import type { TransactionMultiSigBTC } from '@nk/blockchain/chain/bitcoin/coin/TransactionMultiSigBTC'
import type { MultiKeyTransfer } from '@nk/blockchain/chain/tron/coin/multiKeyTransfers'
import { MultiKeyTRXHelper } from '@nk/blockchain/chain/tron/MultiKeyTRXHelper'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { IconButton } from '../../ui/controls'
import { shortAddress } from '../../ui/figures'
import { SystemBack, UIMgr } from '../../ui/navigation/navigation'
import { Section, Verdict } from '../multisigDAduriToken/parts'
import { Codes } from '../multisigDAduriToken/signing'
import { confirmPayment } from '../payment/questions'
import { notSigned, showSigning, signAndSend } from '../payment/signing'
import { AnswerQRPage } from '../qr/AnswerQRPage'
import { TransferFacts } from './TransferFacts'
import './multisigKeys.css'

/** Shows a payment's request to the partners, collects their signatures, and hands the payment on once it has enough. */
abstract class RequestSignPage<T extends PendingPayment> extends AnswerQRPage<{ Trans: T }> {
  protected abstract readonly home: 'TokenHomePage_BTC' | 'TokenHomePage_TRX'
  protected readonly isExpired: boolean = false

  /** What those who have signed are called, in that order. */
  protected abstract signerNames(): string[]
  /** Completes the payment with the wallet's own signature. */
  protected abstract signWith(wallet: HDWallet, password: string): Promise<unknown>
  /** Takes the payment out of its coin's list, and tells the home. */
  protected abstract forget(): void
  protected abstract renderFacts(): ReactNode

  protected encode(): string[] {
    return csWalletQRCoder.encodeMultiSigUnSignRequest(3, this.props.Trans)
  }
  protected _dealTheQRCodeReturn(answer: ParsedMessage): void {
    const refusal = takeAnswer(this.props.Trans, answer)
    if (refusal) this.showAlert(refusal)
    this.refreshPage()
  }

  /** The wallet, where its signature is still to come: that is the last one, and takes the password. */
  private get lastSigner(): HDWallet | null {
    const { Trans } = this.props
    const wallet = Trans.BelongToWallet
    const isDue = !Trans.isSelfSigned() && Trans.hashSignedPairs.length < Trans.NeedSignNumber
    return isDue && wallet?.WalletType === 'HD' ? (wallet as HDWallet) : null
  }
  /** One for each signature that has been scanned, and a null for each that is missing. */
  private get flatListData(): (string | null)[] {
    const names = this.signerNames()
    const missing = this.props.Trans.NeedSignNumber - names.length - (this.lastSigner ? 1 : 0)
    return [...names, ...Array.from({ length: missing }, () => null)]
  }

  async confirmButtonClicked(): Promise<void> {
    const { Trans } = this.props
    if (!(await confirmPayment(this, Trans, 'payment'))) return
    const wallet = this.lastSigner
    if (!wallet) return this.tryConstructTransaction()
    const question = [_t('paymentBTCPage.inputPassword'), _t('paymentBTCPage.inputPasswordMsg')] as const
    const password = await this.passwordOf(wallet, ...question, ...notSigned('paymentBTCPage'))
    if (password !== null) await this.trySignTransaction(wallet, Trans, password)
  }
  async trySignTransaction(wallet: HDWallet, payment: T, password: string): Promise<void> {
    await signAndSend(this, wallet, payment, password, 'paymentBTCPage', () => this.signWith(wallet, password))
    this.refreshPage()
  }
  async tryConstructTransaction(): Promise<void> {
    const { Trans } = this.props
    async function complete() {
      await Trans.checkBeforeSigning()
      await Trans.constructTransaction()
    }
    if (await showSigning(this, complete, 'paymentBTCPage')) this.pushPage('sendTransaction', { Transaction: Trans })
  }

  deleteCacheTxClick(): void {
    this.showAlert(
      _t('requestSignPage.deleteTx'),
      _t('requestSignPage.deleteTxTip'),
      { text: _t('requestSignPage.cancel'), style: 'cancel' },
      { text: _t('requestSignPage.confirm'), style: 'destructive', onPress: () => this.deleteCacheTx() },
    )
  }
  deleteCacheTx(): void {
    this.forget()
    this.pagePopBack()
  }
  /** The form below would make the same payment once more. */
  override pagePopBack(): void {
    UIMgr.popTo(this.home)
  }

  override renderNavigationTitle(): ReactNode {
    return _t('MultiSigBTC.requestMultiPageTitle')
  }
  override navigationRightButton(): ReactNode {
    return <IconButton icon={Trash2} label={_t('common.delete')} onPress={() => this.deleteCacheTxClick()} />
  }
  override renderPage(): ReactNode {
    const rows = this.flatListData
    return (
      <>
        <SystemBack to={() => this.pagePopBack()} />
        {this.isExpired && <Verdict title={_t('MultiKeyTRX.expiration')} />}
        <Codes
          title={_t('MultiSigBTC.signqrcode')}
          page={this.state.qrCodeCurrentPage}
          total={this.qrCodeTotalPage}
          onMove={(page) => this._moveScrollToPage(page)}
        >
          {this.renderQRCodeScrollView()}
        </Codes>
        {rows.length > 0 && (
          <>
            <Section title={_t('MultiSigBTC.invitationSign')} />
            <div className="card">{rows.map((signer, index) => this.renderRow(signer, index))}</div>
          </>
        )}
        {this.renderFacts()}
        {this.lastSigner && <p className="card info">{_t('MultiSigBTC.createAddress')}</p>}
      </>
    )
  }
  private renderRow(signer: string | null, index: number): ReactNode {
    const title = `${_t('MultiSigBTC.signText')}${index + 1}`
    return (
      <div key={index} className="row plain signer">
        <span className="standing">
          {signer === null ? <Clock3 className="is-waiting" /> : <CircleCheck className="is-good" />}
        </span>
        <span className="grow">
          <b>{title}</b>
          <small>{signer === null ? _t('MultiSigBTC.notScanned') : `${_t('MultiSigBTC.partnerTag')}${signer}`}</small>
        </span>
        {signer === null && (
          <IconButton
            icon={ScanLine}
            label={`${_t('assetHomePage.scan')}: ${title}`}
            disabled={this.isExpired}
            onPress={() => this.toScanSignedResultButtonClicked()}
          />
        )}
      </div>
    )
  }
  override renderFoot(): ReactNode {
    return (
      <Button
        block
        color="primary"
        disabled={this.flatListData.includes(null)}
        onClick={() => void this.confirmButtonClicked()}
      >
        {_t('MultiSigBTC.createTxButtonTitle')}
      </Button>
    )
  }
}

export class RequestMultiSigBTCSignPage extends RequestSignPage<TransactionMultiSigBTC> {
  protected readonly home = 'TokenHomePage_BTC'

  override componentDidMount(): void {
    super.componentDidMount()
    void this.compareUTXO()
  }
  /** The page may have stood open while a partner sent another payment. At a higher fee, this one would take its place. */
  override async confirmButtonClicked(): Promise<void> {
    this.props.Trans.Coin!.expectNewBalance()
    if (await this.compareUTXO()) await super.confirmButtonClicked()
  }
  /** Another payment from the address may have spent an input meanwhile. Says whether this one can still be sent. */
  async compareUTXO(): Promise<boolean> {
    const { Trans } = this.props
    const coin = Trans.Coin!
    const look = async () => {
      await coin.getBalance()
      const isLost = await Trans.hasLostInput()
      if (isLost) await coin.getTransactionList(true) // it may have arrived itself, although it was refused
      return isLost
    }
    let hasLostInput: boolean
    try {
      hasLostInput = await this.waitFor(look(), { busy: _t('coinPage.updateInfo'), limit: LIMIT.usual })
    } catch (error) {
      console.log('compareUTXO error: ', error)
      return true
    }
    if (!this.didMount) return false
    const hasArrived = !Trans.isUnFinish
    if (hasArrived)
      this.showAlert(_t('sendTxPage.sendSuccess'), _t('sendTxPage.duplicateSendTx'), {
        text: _t('common.ok'),
        onPress: () => this.deleteCacheTx(),
      })
    else if (hasLostInput)
      this.showAlert(_t('requestSignPage.notCreationTx'), _t('requestSignPage.utxoChange'), {
        text: _t('requestSignPage.confirm'),
        style: 'destructive',
        onPress: () => this.deleteCacheTx(),
      })
    return !hasArrived && !hasLostInput
  }

  protected signerNames(): string[] {
    return this.props.Trans.signers.map(({ Tag }) => Tag ?? '')
  }
  protected signWith(wallet: HDWallet, password: string): Promise<unknown> {
    return wallet.signTransaction(this.props.Trans, password)
  }
  protected forget(): void {
    const { Trans } = this.props
    Trans.Coin?.removeCacheTx(Trans)
    this.sendEvent(APP_EVENT.multiSigBTCUnTransactionChange)
  }
  protected renderFacts(): ReactNode {
    const { Coin, ToAddress, Amount, TxFee } = this.props.Trans
    return Coin && <TransferFacts coin={Coin} to={ToAddress} amount={Amount} fee={TxFee} />
  }
}

export class requestMultiKeyTRXSignPage extends RequestSignPage<MultiKeyTransfer> {
  protected readonly home = 'TokenHomePage_TRX'
  protected override readonly isExpired = MultiKeyTRXHelper.isExpirationTx(
    this.props.Trans.rawTransaction ?? '',
    this.props.Trans.Time,
  )

  protected signerNames(): string[] {
    return this.props.Trans.signers.map((address) => shortAddress(address ?? ''))
  }
  protected signWith(wallet: HDWallet, password: string): Promise<unknown> {
    return wallet.signMultiKeyTRXTxToSend(this.props.Trans, password)
  }
  protected forget(): void {
    const { Trans } = this.props
    Trans.Coin?.removeCacheTx(Trans)
    this.sendEvent(APP_EVENT.multiKeyTRXUnTransactionChange)
  }
  protected renderFacts(): ReactNode {
    const { Coin, ToAddress, Amount } = this.props.Trans
    return Coin && <TransferFacts coin={Coin} to={ToAddress} amount={Amount} />
  }
}
