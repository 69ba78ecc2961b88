import { MINUTE } from '@core/spans'
import { isRecent } from '@core/tools'
import { type AppState, NavBarPage } from '../../ui/BasePage'

/**
 * Shows what opens a wallet. It closes when the app was left for longer than a minute, since somebody else may open it
 * next. The screen may go dark for less while the user writes the words down.
 */
export class SecretPage<P = object, S = object> extends NavBarPage<P, S> {
  private leftAt = Date.now()

  override _handleAppStateChange(state: AppState): void {
    if (state === 'background') this.leftAt = Date.now()
    else if (!isRecent(this.leftAt, MINUTE)) this.popPage()
  }
}
