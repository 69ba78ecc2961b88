import { UIMgr } from './navigation'

const entriesOf = (state: unknown) => (typeof state === 'number' ? state : 0)

/**
 * Leads the browser's back button to the app. Each open page or overlay needs one entry of the browser's history,
 * made while the user acts: browsers skip entries that a page adds by itself. Entries that are left over are passed
 * at once.
 */
export function answerSystemBack(): void {
  let entries = entriesOf(history.state)

  UIMgr.subscribe(() => {
    while (entries < UIMgr.depth) history.pushState(++entries, '')
  })
  addEventListener('popstate', ({ state }) => {
    const isBack = entriesOf(state) < entries
    entries = entriesOf(state)
    if (isBack && !UIMgr.back()) history.back()
  })
  addEventListener('keydown', ({ key, isComposing }) => {
    if (key === 'Escape' && !isComposing) UIMgr.closeOverlay()
  })
}
