import { pause } from '@core/tools'
import { UIMgr } from './navigation'

const entriesOf = (state: unknown) => (typeof state === 'number' ? state : 0)
let entries = 0

/**
 * Leads the browser's back button to the app. Each open page or overlay needs an entry of the browser's history, made
 * while the user acts: browsers skip those that a page adds by itself. Left-over entries are passed at once.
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

const STEP = 250 // ms; browsers announce a step back within a few

/**
 * Each link that was followed in a site has left an entry, too. Once the site is closed, going back over these tells the
 * app nothing, so it passes them here.
 */
export async function passEntriesOfSite(): Promise<void> {
  const { depth } = UIMgr
  if (depth >= entries) return
  const { currentEntry } = globalThis.navigation ?? {}
  if (currentEntry) {
    const target = navigation.entries()[currentEntry.index + depth - entries]
    if (!target) return
    entries = depth
    const { committed, finished } = navigation.traverseTo(target.key)
    return void Promise.allSettled([committed, finished])
  }
  // Safari before 26.2 and Firefox before 147 don't know where the app's own entries are: step by step, up to the first
  entries = depth
  const isThere = new Promise((resolve) => addEventListener('popstate', () => resolve(true), { once: true }))
  for (let steps = history.length; steps > 0; steps--) {
    history.back()
    if (await Promise.race([isThere, pause(STEP)])) return
  }
}
