import type { ReactNode } from 'react'
import { _t } from '@core/globals'
import type { nstAdminAction } from '@nk/blockchain/chain/evm/stableTokenV2/action'
import type { nstAdmin } from '@nk/blockchain/chain/evm/stableTokenV2/roles'
import type { NorvikStableTokenV2 } from '@nk/blockchain/chain/evm/stableTokenV2/token'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { UIMgr } from '../../../ui/navigation/navigation'
import { type FeePrices, leastPriceOf, WIDE_STEPS, wideScale } from '../../payment/feeScale'
import { PlainFeeSlider } from '../../payment/FeeSlider'
import { signByWalletKind } from '../../payment/signing'
import { AdminFormPage } from '../AdminFormPage'
import { text } from '../parts'
import { homeOf } from './actions'
import { askChain, signAndSendAction } from './execute'

/** For estimates. It has never held tokens, so that a call for it takes the most gas. */
export const NOBODY = '0x6e6f626f64790000000000000000000000000001'

/** The form of an action of version 2. It sends the action itself, or makes the order that partners sign. */
export abstract class BaseActionCreatePage<P = object> extends AdminFormPage<NorvikStableTokenV2, P> {
  protected override readonly openingNode = 1
  /** The action is out: until the form has closed, its button does nothing. */
  private isDone = false

  abstract get Admin(): nstAdmin
  /** Null when the holder doesn't have the role, or has read why there is none. */
  protected abstract actionToExecute(): nstAdminAction | null
  /** Of the form's kind, to estimate its gas. Without one the usual limit stays. */
  protected sampleAction(): nstAdminAction | null {
    return null
  }

  protected get nextButtonText(): string {
    return this.hasGas ? text('signAndSend') : _t('common.nextButton')
  }

  // Gas and nonce

  /** A multisig account pays no gas: the wallet that carries its order out does. */
  protected override get hasGas(): boolean {
    return !this.PaymentWallet?.isMultisigAccount
  }
  override initFeeRateSliderConverter(prices: FeePrices | null): void {
    if (prices) this.takeScale(wideScale(prices, leastPriceOf(this.Token.BelongToChain)))
  }
  override async autoInitTxParams(): Promise<void> {
    const { Token } = this
    for (const coin of [Token, Token.GasToken]) coin?.expectNewBalance()
    this.redrawAfter(Token.getBalance())
    await Promise.all([Token.updateNonce(), super.autoInitTxParams()])
    this.fillNonce()
  }
  protected override async estimateLimit(): Promise<void> {
    const selectGasLimit = await this.sampleAction()?.createActionTx()?.estimateGasLimit()
    if (selectGasLimit && !this.hasChosenLimit) this.setState({ selectGasLimit })
  }

  // Carrying it out

  protected override isNextEnabled(): boolean {
    return !this.isDone && super.isNextEnabled()
  }
  override _createAndSignTransaction(): void {
    const action = this.actionToExecute()
    if (!action) return
    const gas = this.hasGas && { gasPrice: this.gasPrice(), gasLimit: this.state.selectGasLimit }
    const Transaction = action.createActionTx({ ...gas, nonce: this.nonce() })
    if (!Transaction) return this.alertNotCreated()
    action.ActionTx = Transaction
    const onSigned = () => UIMgr.push('NKSTV2SendAdminActionPage', { adminAction: action, Transaction })
    signByWalletKind(this.PaymentWallet, {
      HD: (wallet) => this._executeActionWithHDWallet(wallet as HDWallet, action),
      MultisigAccount: () => this._executeActionWithMultisigAccount(action),
      Cold: () => this.askDevice(Transaction, onSigned),
      DUD: (wallet) => this.trySignTransactionWithCardWallet(wallet, Transaction, onSigned),
    })
  }
  private async _executeActionWithHDWallet(wallet: HDWallet, action: nstAdminAction): Promise<void> {
    const outcome = await signAndSendAction(this, wallet, action)
    if (outcome === 'cancelled' || outcome === 'unsigned') return
    this.isDone = true
    if (outcome === 'sent') {
      this.refreshPage()
      this.toastMessage(_t('sendTxPage.sendSuccess'), 1000)
      await this.pause(1100)
    }
    this.popToPage(homeOf(this.Admin))
  }
  private async _executeActionWithMultisigAccount(action: nstAdminAction): Promise<void> {
    const adminAction = await askChain(this, action.placeOrder())
    const popBackToPageKey = homeOf(this.Admin)
    if (adminAction) this.pushPage('NKSTV2CollectDAduriMultisigAdminActionSignPage', { adminAction, popBackToPageKey })
  }

  protected override renderFeeSlider(note?: ReactNode): ReactNode {
    return (
      <PlainFeeSlider
        title={_t('paymentETHPage.txFee')}
        fee={this.shownFee()}
        note={note}
        steps={WIDE_STEPS}
        position={this.state.feeRateSliderSelected}
        onChange={(position) => this.onFeeRateSliderValueChange(position)}
      />
    )
  }
  override renderPage(): ReactNode {
    if (this.hasGas) return super.renderPage()
    return (
      <>
        {this.renderActionParamsView()}
        <p className="card info">{text('partnersSignFirst')}</p>
        {/* With a higher nonce an order waits behind those that are still being signed */}
        {this._renderShowMoreButtonView(text('setNonce'))}
        {this.state.moreOptionSwitchOn && this.renderNonceField()}
      </>
    )
  }
}
