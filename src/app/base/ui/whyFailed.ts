import { _t, AppLanguage } from '@core/globals'
import { PROMISE_TIMEOUT, reasonOf } from '@core/tools'

/** Why something failed, in a sentence of the app. What a server, a library or the browser says goes to the log. */
export function whyFailed(error: unknown): string {
  if (error === PROMISE_TIMEOUT) return _t('common.timeout')
  const reason = reasonOf(error)
  const own = AppLanguage.ownPart(reason)
  if (own === null) console.log('failed: ', reason)
  return own ?? _t('common.noReason')
}
