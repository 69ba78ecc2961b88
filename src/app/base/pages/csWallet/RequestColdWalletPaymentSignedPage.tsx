import { Button } from 'antd-mobile'
import { WifiOff } from 'lucide-react'
import type { ReactNode } from 'react'
import { fieldsOf, textOf } from '@core/fields'
import { _t } from '@core/globals'
import { NorvikQRCodeAction, type ParsedMessage } from '@coldwallet/qr/coder'
import { codeVersionOf, csWalletQRCoder } from '@coldwallet/qr/cold'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { EmptyView } from '../../ui/controls'
import { UIMgr } from '../../ui/navigation/navigation'
import { AnswerQRPage } from '../qr/AnswerQRPage'
import type { QRCodePageState } from '../qr/BaseQRCodePage'
import { whyFailed } from '../../ui/whyFailed'

interface Signed {
  error: false
  message: string
  data: BlockchainTransaction
}
interface Props {
  /** Unsigned. An accepted answer changes it in place. */
  Trans: BlockchainTransaction
  /** Takes the signed transaction in place of the page that sends. */
  onSignedTx?(result: Signed): void
}
interface State extends QRCodePageState {
  /** What the device must know of the chain. Absent until the network has answered. */
  context?: object
  failure?: string
}

/** Has an offline device sign a payment. */
export class RequestColdWalletPaymentSignedPage extends AnswerQRPage<Props, State> {
  override componentDidMount(): void {
    super.componentDidMount()
    void this.prepare()
  }
  private async prepare(): Promise<void> {
    this.setState({ failure: undefined })
    try {
      const { Trans } = this.props
      const asked = Trans.checkBeforeSigning().then(() => Trans.contextForSigner())
      const context = await this.waitFor(asked, { busy: _t('common.loading') })
      this.setState({ context })
    } catch (error) {
      this.setState({ failure: whyFailed(error) })
    }
  }

  protected override encode(): string[] {
    const { Trans } = this.props
    return csWalletQRCoder.encodeTransactionSignedRequest(
      codeVersionOf(Trans.BelongToWallet),
      Trans,
      this.state.context,
    )
  }

  protected override async _dealTheQRCodeReturn({ action, data }: ParsedMessage): Promise<void> {
    if (action !== NorvikQRCodeAction.SendRawTx) return
    const { Trans, onSignedTx = (result: Signed) => this._pushToSendTransactionPage(result) } = this.props
    if (!(await this.isSignDataEqualOurTrans(Trans, data))) return this.refuseAnswer('notThisTxResponse')
    if (this.didMount) onSignedTx({ error: false, message: 'sign tx success', data: Trans })
  }
  /** If so, the transaction has taken the signature. */
  isSignDataEqualOurTrans(transaction: BlockchainTransaction, data: unknown): Promise<boolean> {
    const answer = fieldsOf(data)
    return transaction.takeSigned({ ...answer, txHex: textOf(answer.txHex) })
  }
  _pushToSendTransactionPage({ data: Transaction }: Signed): void {
    // Back leads to the form: what these codes say of the chain may be too old for the next signature
    this.runDelay(() => this.runInCurrentScene(() => UIMgr.replace('sendTransaction', { Transaction })), 200)
  }

  override renderPage(): ReactNode {
    const { context, failure } = this.state
    if (failure === undefined) return context && super.renderPage()
    return (
      <EmptyView icon={WifiOff} title={_t('requestSignPage.notPrepared')} text={failure}>
        <Button color="primary" onClick={() => void this.prepare()}>
          {_t('common.tryAgain')}
        </Button>
      </EmptyView>
    )
  }
  override renderFoot(): ReactNode {
    return this.state.context && super.renderFoot()
  }
}
