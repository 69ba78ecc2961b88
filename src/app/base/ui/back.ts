import { UIMgr } from './navigation'

const entriesOf = (state: unknown) => (typeof state === 'number' ? state : 0)
let entries = 0

/**
 * Leads the browser's back button to the app. Each open page or overlay needs one entry of the browser's history,
 * made while the user acts: browsers skip entries that a page adds by itself. Entries that are left over are passed
 * at once.
 */
export function answerSystemBack(): void {
  entries = entriesOf(history.state)

  UIMgr.subscribe(() => {
    while (entries < UIMgr.depth) history.pushState(++entries, '')
  })
  addEventListener('popstate', ({ state }) => {
    const isBack = entriesOf(state) < entries
    entries = entriesOf(state)
    if (!isBack) return
    if (!UIMgr.back()) return history.back()
    // A request that closed nothing, such as during a busy toast, gets its entry back
    setTimeout(() => entries < UIMgr.depth && history.forward())
  })
  addEventListener('keydown', ({ key, isComposing }) => {
    if (key === 'Escape' && !isComposing) UIMgr.closeOverlay()
  })
}

/**
 * Each link that was followed in a site has left an entry, too. Once the site is closed, going back over these tells the
 * app nothing, so it passes them here.
 */
export function passEntriesOfSite(): void {
  const { depth } = UIMgr
  const { currentEntry } = globalThis.navigation ?? {} // not every browser knows it
  const target = currentEntry && navigation.entries()[currentEntry.index + depth - entries]
  if (!target || depth >= entries) return
  entries = depth
  const { committed, finished } = navigation.traverseTo(target.key)
  void Promise.allSettled([committed, finished])
}
