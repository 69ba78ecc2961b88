import { Button } from 'antd-mobile'
import { Nfc } from 'lucide-react'
import type { ReactNode } from 'react'
import { _t, type AlertButton } from '@core/globals'
import { SECOND } from '@core/spans'
import { UnclearPassword } from '@nk/blockchain/card/issuing'
import { NFCManager } from '@nk/blockchain/card/nfcManager'
import type { WalletCardCore } from '@nk/blockchain/card/reader'
import { EmptyView, IconButton } from '../../ui/controls'
import { ToastPosition } from '../../ui/overlay'
import { readCard } from '../../ui/readCard'
import { whyFailed } from '../../ui/whyFailed'
import { NfcSignedBasePage } from '../payment/signing'

const SUCCESS_TIME = 2 * SECOND

/** The base of the pages that work on a card itself. Closing one ends its read or write. */
export abstract class CardPage<P = object, S = object> extends NfcSignedBasePage<P, S> {
  override componentDidMount(): void {
    super.componentDidMount()
    this.startNFCAfterCheckSupportAndEnable().catch(() => {}) // the user has read why
  }

  /** On an iPhone the system's sheet covers the page while it holds a card. */
  protected showNFCActivityMessage(text: string, onTouch?: () => void): void {
    NFCManager.setAlertMessage(text)
    this.showActivityToast(text, onTouch)
  }
  protected endNFCAction(failure?: string): void {
    if (failure) NFCManager.setAlertMessage(failure, false)
    NFCManager.stopNDEFAction()
    this.hideActivityToast()
  }
  /** Resolves when the user has had time to read it. */
  protected showSuccess(text: string): Promise<void> {
    NFCManager.setAlertMessage(text)
    this.endNFCAction()
    this.toastMessage(text, SUCCESS_TIME, ToastPosition.CENTER)
    return this.pause(SUCCESS_TIME)
  }
  /** Without a clear answer the card's new password may be set all the same. */
  protected alertNotChanged(error: unknown, title: string, ...buttons: AlertButton[]): void {
    this.showAlert(error instanceof UnclearPassword ? _t('sendTxPage.unclear') : title, whyFailed(error), ...buttons)
  }
  /** Waits for a card, until the user touches the screen. It stays connected for a write. */
  protected readTag(): Promise<{ nfcID: string; text: string }> {
    this.showNFCActivityMessage(_t('bindZEVaduWalletPage.scanButton'), () => NFCManager.stopNDEFAction())
    return NFCManager.readNDEFText()
  }
}

/** Asks for a card as soon as it opens. A browser may want a tap for that: then the button does it. */
export abstract class CardScanPage<S = object> extends CardPage<object, S> {
  abstract onScanZEVaduWalletButtonClicked(): Promise<void>

  private scanTimer?: number

  override _startNFC(): void {
    this.cleanDelayTimer(this.scanTimer) // two taps read once
    this.scanTimer = this.runDelay(() => void this.onScanZEVaduWalletButtonClicked(), 200)
  }

  /** The wallet of whichever card comes. The busy toast stays with it. */
  protected readAnyWallet(): Promise<WalletCardCore | null> {
    return readCard(this, 'GetCardWalletInfo', _t('bindZEVaduWalletPage.scanButton'), (reader, listener) =>
      reader.startReadNFCCardWallet(null, (report) => {
        listener(report)
        if (report.message === 'LegalEmptyCard')
          this.showAlert(_t('bindZEVaduWalletPage.legalEmptyCard'), _t('bindZEVaduWalletPage.legalEmptyCardMsg'))
      }),
    )
  }

  private scan = () => this.startNFCAfterCheckSupportAndEnable().catch(() => {}) // the user has read why

  protected renderScanPrompt(title: string, text: string): ReactNode {
    return (
      <EmptyView icon={Nfc} title={title} text={text}>
        <Button color="primary" onClick={this.scan}>
          {_t('bindZEVaduWalletPage.readButton')}
        </Button>
      </EmptyView>
    )
  }
  protected renderRescanButton(): ReactNode {
    return <IconButton icon={Nfc} label={_t('bindZEVaduWalletPage.readButton')} onPress={this.scan} />
  }
}
