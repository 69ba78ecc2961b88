import { _t } from '@core/globals'
import { PROMISE_TIMEOUT, reasonOf } from '@core/tools'
import type { Page } from '../../ui/BasePage'

/** For a question to the chain that leaves the page as it was. */
export function toastFailure(page: Page, error: unknown, prefix = 'error: '): void {
  page.toastMessage(error === PROMISE_TIMEOUT ? _t('common.updateTimeOut') : prefix + reasonOf(error))
}
