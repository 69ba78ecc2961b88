import type { ReactNode } from 'react'
import { BasePage } from './BasePage'

/** A panel inside a page, with a page's timers, events and toasts. It opens no page. */
export class BaseDialog<P = object, S = object> extends BasePage<P, S> {
  override get _pageSceneKey(): string {
    return 'BaseDialogUndefined'
  }
  override render(): ReactNode {
    return <div className="dialog-panel">{super.render()}</div>
  }
}
