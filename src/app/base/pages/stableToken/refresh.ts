import { _t } from '@core/globals'
import { SECOND } from '@core/spans'
import { PROMISE_TIMEOUT } from '@core/tools'
import { ContradictionError } from '@nk/blockchain/model'
import type { Page } from '../../ui/BasePage'

const REFRESH_LIMIT = 16 * SECOND

/** Waits for the chain within a limit, tells a failure, and draws the page anew. */
export async function refreshFromChain(page: Page, asked: Promise<unknown>): Promise<void> {
  const redraw = () => page.refreshPage()
  try {
    await page.waitFor(asked, { limit: REFRESH_LIMIT, late: redraw })
  } catch (error) {
    console.log('update stable token ', error)
    if (error instanceof ContradictionError) page.showAlert(_t('common.error'), error.message)
    else page.toastMessage(_t(error === PROMISE_TIMEOUT ? 'common.timeout' : 'stableTokenInfoPage.readFail'))
  }
  redraw()
}
