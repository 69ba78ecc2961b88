import { agrees } from '@core/agrees'
import { _t } from '@core/globals'

/** Warns of what speaks against a payment. */
export const wantsNext = (question: string): Promise<boolean> =>
  agrees(_t('sendTxPage.warning'), question, _t('sendTxPage.sendContinue'), _t('sendTxPage.cancelSend'))
