import { FileX } from 'lucide-react'
import type { ReactNode } from 'react'
import { BigNumber } from '@core/bigNumber'
import { _t } from '@core/globals'
import { Tools } from '@core/tools'
import { OfflineWalletModule, signsForOthers, type UREncoder, type URRequest } from '@coldwallet/ur/offlineWallet'
import { chainAddressToHumanAddress } from '@nk/blockchain/chain/blockchainTools'
import type { NorvikDAduriToken } from '@nk/blockchain/chain/evm/token'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { EmptyView } from '../../ui/controls'
import { Address, Call } from '../../ui/Address'
import { CallCard, callInWords } from '../../ui/callInWords'
import { Amount, formatAmount, formatFee, shortAddress } from '../../ui/figures'
import { PaymentETHPage } from '../payment/PaymentETHPage'
import { confirmPayment } from '../payment/questions'
import { notSigned, signByWalletKind } from '../payment/signing'
import { ToldDecimals } from '../payment/ToldDecimals'
import { whyFailed } from '../../ui/whyFailed'
import './ur.css'

interface Props {
  readonly token: NorvikDAduriToken
  readonly wallet: WalletAccount
  readonly txInfo: URRequest
}

/** Shows the transaction of an external wallet and signs it. That wallet sends it, and nothing here can be changed. */
export class PaymentURETHPage extends PaymentETHPage {
  readonly Wallet: WalletAccount
  readonly TxInfo: URRequest
  /** Null for a plain payment, too. */
  private readonly callText: ReturnType<typeof callInWords>

  constructor(props: Props) {
    super(props)
    this.Wallet = props.wallet
    this.TxInfo = props.txInfo
    const { ToAddress, TxData } = props.txInfo
    this.callText = this.isUnDecodeContractData() ? callInWords(props.token, ToAddress, TxData) : null
  }

  /** All is in the request: the phone needs no network. */
  protected override estimate(): void {}
  protected override async renew(): Promise<void> {}
  protected override async renewLeaving(): Promise<void> {}
  override setInputAddress(address: string): void {
    super.setInputAddress(address && chainAddressToHumanAddress(this.Token.BelongToChain, address))
  }
  override ifAddressInputCanEdit(): boolean {
    return false
  }
  /** In the request, and not to be changed. */
  protected override ownFee(): null {
    return null
  }
  /** Nobody has asked for the balance of an account that the wallet doesn't list. */
  override amountProblem(): string | null {
    return this.Token.isBalanceKnown ? super.amountProblem() : null
  }
  isUnDecodeContractData(): boolean {
    return this.TxInfo.TxContractType === OfflineWalletModule.CONTRACT_TYPE.UNDECODE
  }
  /** The contract of a call is no receiver. */
  protected override whyNotTo(address: string): string | null {
    if (this.TxInfo.TxContractType === OfflineWalletModule.CONTRACT_TYPE.TRANSFER) return super.whyNotTo(address)
    // A token that the wallet doesn't list
    if (Tools.isSameAddress(this.TxInfo.Receiver, address)) return _t('paymentETHPage.tokenContract')
    return this.isValidateAddress(address) ? null : _t('paymentETHPage.invalidAddress')
  }
  override isInputsValid(): boolean {
    return this.whyNotTo(this.state.inputAddress) === null
  }
  protected override isNextEnabled(): boolean {
    return this.isInputsValid() && signsForOthers(this.Wallet)
  }
  override whatIsMissing(): string | null {
    if (!signsForOthers(this.Wallet)) return _t('qrURPage.cannotSign')
    return this.TxInfo.tx ? this.whyNotTo(this.state.inputAddress) : null
  }

  override onNextButtonClicked(): void {
    const { Token: Coin, TxInfo } = this
    const payment = {
      Coin,
      ToAddress: TxInfo.Receiver ?? this.state.inputAddress,
      AmountString: () => Coin.formatValue(TxInfo.Amount ?? '0'),
      GasPrice: TxInfo.MaxFeePerGas,
      MaxFeeString: this.highestFee,
      highestCost: this.highestFee.defaultUnit,
      feeSymbol: Coin.GasToken?.Symbol,
    }
    void confirmPayment(this, payment, 'external').then((goesOn) => goesOn && this._createAndSignTransaction())
  }
  override _createAndSignTransaction(): void {
    if (!this.TxInfo.tx) return this.alertNotCreated()
    signByWalletKind(this.Wallet, {
      HD: async () => {
        const question = [_t('paymentETHPage.inputPassword'), this.whatGetsSigned()] as const
        const password = await this.passwordOf(this.Wallet as HDWallet, ...question, ...notSigned())
        if (password !== null) await this.trySignHDTransaction(this.TxInfo, password)
      },
      DUD: () => this.trySignDUDTransaction(this.TxInfo),
    })
  }

  private get highestFee() {
    const { MaxFeePerGas = '0', GasLimit = '0' } = this.TxInfo
    const wei = BigNumber(MaxFeePerGas).times(GasLimit)
    return { minimumUnit: wei.toFixed(), defaultUnit: wei.shiftedBy(-18).toFixed() }
  }
  private feeText(): string {
    return formatFee(this.highestFee.defaultUnit, this.Token.GasToken?.Symbol)
  }
  private whatGetsSigned(): string {
    const { inputAmount } = this.state
    const amount = formatAmount(inputAmount, this.Token.Symbol)
    const lines: string[] = [...(this.callText ?? [])]
    if (lines.length === 0 || Number(inputAmount) > 0)
      lines.push(_t('qrURPage.signsRequest').replace('{}', () => amount))
    return [...lines, `${_t('sendTxPage.maxFee')}: ${this.feeText()}`].join('\n')
  }

  async trySignHDTransaction(request: URRequest, password: string): Promise<void> {
    const sign = () => OfflineWalletModule.signTransaction(this.Wallet as HDWallet, this.Token, request, password)
    try {
      // Deriving the key stops the screen: the toast must be drawn before
      this.show(await this.waitFor(this.pause(200).then(sign), { busy: _t('paymentETHPage.signingTx') }))
    } catch (error) {
      await this.pause(100)
      // Of an account that the wallet doesn't list, only its keys tell whether it is there
      const isOther = !this.Wallet.HoldingChainCoin.includes(this.Token) && this.Wallet.isPasswordCorrect(password)
      const reason = isOther ? _t('qrURPage.otherWallet') : whyFailed(error)
      this.showAlert(_t('paymentETHPage.singFail'), `${_t('paymentETHPage.signFailMsg')}: ${reason}`)
    }
  }

  async trySignDUDTransaction(request: URRequest): Promise<void> {
    const signer = await this.keyFromCard(this.Token)
    if (!signer) return
    try {
      const signature = await OfflineWalletModule.signDUDTransaction(request, signer.hdNode)
      if (await this.isCardConfirmed(this.Wallet.WalletID)) this.show(signature)
    } catch (error) {
      await this.alertCardFailure(error)
    }
  }

  private show(urEncode: UREncoder): void {
    this.runDelay(() => this.pushPage('QRCodeEncodeURPage', { urEncode, qrType: 2 }), 200)
  }

  // The screen

  override renderNavigationTitle(): ReactNode {
    return _t('qrURPage.request')
  }
  override renderPage(): ReactNode {
    return (
      <div className="ur-request">
        {this.renderWalletNameView()}
        {this._renderTxInfoView()}
      </div>
    )
  }
  renderWalletNameView(): ReactNode {
    const { ShowAddress, BelongToChain } = this.Token
    return (
      <div className="card">
        <div className="row">
          <img className="avatar" src={this.Wallet.AvatarImage} alt="" />
          <span className="grow">
            <b>
              <bdi>{this.Wallet.NameForTitle}</bdi>
            </b>
            <small>{`${shortAddress(ShowAddress ?? '')} · ${BelongToChain}`}</small>
          </span>
        </div>
      </div>
    )
  }
  _renderTxInfoView(): ReactNode {
    if (!this.TxInfo.tx)
      return <EmptyView icon={FileX} title={_t('qrURPage.noTransaction')} text={_t('qrURPage.noTransactionMsg')} />
    const isCall = this.isUnDecodeContractData()
    return (
      <>
        {!isCall && this._renderAddressInputView()}
        <CallCard words={this.callText} />
        {this._renderInputAmountView()}
        <ToldDecimals coin={this.Token} units={this.TxInfo.Amount} />
        {this.renderMasGasPriceView()}
        {isCall && this._renderAddressInputView()}
        {isCall && this._renderContractView()}
      </>
    )
  }
  override _renderAddressInputView(): ReactNode {
    const isCall = this.isUnDecodeContractData()
    return (
      <div className="card">
        <small>{_t(isCall ? 'qrURPage.contractAddress' : 'qrURPage.to')}</small>
        <Address text={this.state.inputAddress} />
        {isCall && !this.callText && <small>{_t('qrURPage.contractTip')}</small>}
      </div>
    )
  }
  override _renderInputAmountView(): ReactNode {
    return (
      <div className={this.amountProblem() ? 'card wrong' : 'card'}>
        <small>{_t('qrURPage.value')}</small>
        <div className="pair">
          <Amount text={this.state.inputAmount} size="hero" />
          {this.renderCoinChip()}
        </div>
        {this.Token.isBalanceKnown && <div className="balance">{this._renderBalanceTips()}</div>}
      </div>
    )
  }
  /** Older transactions name their fee, too: a hidden one could be the whole balance. */
  renderMasGasPriceView(): ReactNode {
    return (
      <div className="card cost">
        <div className="pair">
          <span>{_t(this.TxInfo.Type === 2 ? 'qrURPage.maxFee' : 'qrURPage.fee')}</span>
          <Amount text={this.highestFee.defaultUnit} unit={`${this.Token.GasToken?.Symbol ?? ''} *`} />
        </div>
        <small>{_t('paymentETHPage.txFeeTips')}</small>
      </div>
    )
  }
  _renderContractView(): ReactNode {
    return (
      <div className="card">
        <small>{_t('qrURPage.contractData')}</small>
        <Call data={this.TxInfo.TxData ?? ''} />
      </div>
    )
  }
}
