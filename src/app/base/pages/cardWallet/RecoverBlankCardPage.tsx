import type { ReactNode } from 'react'
import { _t } from '@core/globals'
import { type BlankCardFinding, numberToRestore } from '@nk/blockchain/card/issuing'
import { isGivenUp, NFCManager } from '@nk/blockchain/card/nfcManager'
import type { TextKey } from '../../texts'
import { CardScanPage } from './CardPage'
import { whyFailed } from '../../ui/whyFailed'

const messages: Record<BlankCardFinding, TextKey> = {
  illegalCard: 'recoverBlankCardPage.illegalCardMsg',
  hadIllegalData: 'recoverBlankCardPage.hadIllegalDataMsg',
  hadWalletInfo: 'recoverBlankCardPage.hadWalletInfoMsg2',
  legalEmptyCard: 'recoverBlankCardPage.legalEmptyCardMsg',
}

/** Writes its number back onto a card that was erased. Of any other card it only tells what it holds. */
export class RecoverBlankCardPage extends CardScanPage {
  async onScanZEVaduWalletButtonClicked(): Promise<void> {
    let failure = _t('recoverBlankCardPage.recoverFail')
    try {
      const tag = await this.readTag()
      failure = _t('recoverBlankCardPage.checkFail')
      if (!tag.nfcID) return this.fail(failure, _t('recoverBlankCardPage.noNFCID'))
      this.showNFCActivityMessage(_t('recoverBlankCardPage.checkingCard'))
      const found = await numberToRestore(tag)
      if (typeof found === 'string') return this.fail(_t(`recoverBlankCardPage.${found}`), _t(messages[found]))
      this.showNFCActivityMessage(_t('recoverBlankCardPage.continueToRecover'))
      await NFCManager.writeNDEFText(found.number)
    } catch (error) {
      return isGivenUp(error) ? this.hideActivityToast() : this.fail(failure, whyFailed(error))
    }
    await this.showSuccess(_t('recoverBlankCardPage.recoverSuccess'))
  }

  private fail(title: string, message: string): void {
    if (!this.didMount) return
    this.endNFCAction(title)
    this.showAlert(title, message, { text: _t('recoverBlankCardPage.cancel') })
  }

  override renderNavigationTitle(): ReactNode {
    return _t('recoverBlankCardPage.recoverCard')
  }
  override renderPage(): ReactNode {
    return this.renderScanPrompt(_t('bindZEVaduWalletPage.scanButton'), _t('recoverBlankCardPage.guide'))
  }
}
