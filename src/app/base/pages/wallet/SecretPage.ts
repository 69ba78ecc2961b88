import { MINUTE } from '@core/spans'
import { isRecent } from '@core/tools'
import { type AppState, NavBarPage } from '../../ui/BasePage'

/**
 * Shows what opens a wallet. People leave the app without leaving its page, and somebody else may open it next: so a page that
 * was left for longer than a minute has closed. Whoever writes the words down may let the screen go dark meanwhile.
 */
export class SecretPage<P = object, S = object> extends NavBarPage<P, S> {
  private leftAt = Date.now()

  override _handleAppStateChange(state: AppState): void {
    if (state === 'background') this.leftAt = Date.now()
    else if (!isRecent(this.leftAt, MINUTE)) this.popPage()
  }
}
