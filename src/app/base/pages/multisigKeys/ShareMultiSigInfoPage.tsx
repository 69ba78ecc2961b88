import type { ReactNode } from 'react'
import { csWalletQRCoder } from '@coldwallet/qr/cold'
import { MULTISIG_FUNCTION } from '@coldwallet/qr/protocol'
import type { SharedCoin } from '@coldwallet/qr/sharedAddress'
import { _t } from '@core/globals'
import { SystemBack, UIMgr } from '../../ui/navigation/navigation'
import { BaseQRCodePage } from '../qr/BaseQRCodePage'

type Shown =
  | { function: typeof MULTISIG_FUNCTION.SHARE; token: SharedCoin }
  | { function: typeof MULTISIG_FUNCTION.SIGNED; data: object }

/** Shows to a partner the code of a shared coin, or this wallet's signature. */
export class ShareMultiSigInfoPage extends BaseQRCodePage<{ qrShowData: Shown }> {
  private get isAnswer(): boolean {
    return this.props.qrShowData.function === MULTISIG_FUNCTION.SIGNED
  }
  protected encode(): string[] {
    const { qrShowData: shown } = this.props
    return shown.function === MULTISIG_FUNCTION.SHARE
      ? csWalletQRCoder.encodeMultiSigShareRequest(3, shown.token)
      : csWalletQRCoder.encodeMultiSigSignedRequest(3, shown.data)
  }

  /** The request below has been signed. */
  override pagePopBack(): void {
    if (this.isAnswer) UIMgr.popTo('tabAssessmentHome')
    else super.pagePopBack()
  }

  override renderNavigationTitle(): ReactNode {
    return _t(this.isAnswer ? 'MultiSigBTC.signedTitle' : 'MultiSigBTC.shareTitle')
  }
  protected override get message(): ReactNode {
    return <p>{_t(this.isAnswer ? 'MultisigEToken.signResult' : 'MultisigEToken.scanQRCodeToAddThisAccount')}</p>
  }
  protected override get nothingToShow(): string {
    return _t('MultiSigBTC.noShareCode')
  }
  override renderPage(): ReactNode {
    return (
      <>
        <SystemBack to={() => this.pagePopBack()} />
        {super.renderPage()}
      </>
    )
  }
}
