import { agrees } from '@core/agrees'
import { _t } from '@core/globals'

/** Warns of what speaks against a payment. */
export const wantsNext = (question: string): Promise<boolean> =>
  agrees(_t('sendTxPage.warning'), question, _t('sendTxPage.sendContinue'), _t('sendTxPage.cancelSend'))
/** The same in a form, from which more questions may follow. */
export const goesOn = (question: string): Promise<boolean> =>
  agrees(_t('sendTxPage.warning'), question, _t('common.nextButton'), _t('common.cancel'))
