import { _t } from '@core/globals'
import { PROMISE_TIMEOUT } from '@core/tools'
import type { Page } from '../../ui/BasePage'
import { whyFailed } from '../../ui/whyFailed'

/** For a question to the chain that leaves the page as it was. */
export function toastFailure(page: Page, error: unknown): void {
  page.toastMessage(error === PROMISE_TIMEOUT ? _t('common.updateTimeOut') : whyFailed(error))
}
