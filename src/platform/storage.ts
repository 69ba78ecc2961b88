// What browsers do with a page's storage. Unit tests run without any of it.

let isOurs = false
let isStale = false

/**
 * iPhones keep a page that was left in memory without its lock. When it comes back, another tab may have changed the stores:
 * it starts anew, and until then nothing of what it remembers may reach the disk.
 */
function startAnewWhenBack() {
  globalThis.addEventListener?.('pageshow', ({ persisted }) => {
    if (!persisted) return
    isStale = true
    location.reload()
  })
}
/**
 * iPhones may end a page's databases, and refuse it any until it is loaded anew. Then the app starts anew when the user
 * comes back: nothing could be saved any more.
 */
export function startAnewWithoutDatabases(error: unknown): void {
  if (!isNamed(error, 'UnknownError') || !error.message.includes('server lost')) return
  isStale = true
  location.reload()
}
/** Before each access. Never settles in a page that is about to start anew. */
export const whileOurs = (): Promise<void> => (isStale ? new Promise(() => {}) : Promise.resolve())

const isNamed = (error: unknown, ...names: string[]): error is DOMException =>
  error instanceof DOMException && names.includes(error.name)

/** Chrome loads a page while its address is still being typed, and gives it no lock before the user opens it. */
const whenOpened = (): Promise<unknown> | null =>
  globalThis.document && Reflect.get(document, 'prerendering')
    ? new Promise((next) => document.addEventListener('prerenderingchange', next, { once: true }))
    : null

const isInFront = () => globalThis.document?.visibilityState === 'visible'
/** A payment, or a wallet that is being made, would be lost without a word. */
const isBusy = () => !!document.querySelector('.toast.busy')

/**
 * The installed app is opened beside the tab from which it came, which few find again. A tab out of sight lets go once
 * all is saved, and starts anew when the user comes back to it.
 */
function letGoWhenAsked(channel: BroadcastChannel, save: () => Promise<unknown>, letGo: () => void): void {
  channel.addEventListener('message', async () => {
    if (isInFront() || isBusy()) return
    const isSaved = await save().then(
      () => true,
      () => false,
    )
    if (!isSaved || isInFront() || isBusy()) return
    isStale = true
    onForeground(() => location.reload())
    letGo()
  })
}

/**
 * Whether this tab alone may use the stores: the copies of two would overwrite each other. Holds until the page is left, or
 * another one asks while nobody sees it. Rejects where the browser gives the page no storage at all.
 */
export async function claimStorage(save: () => Promise<unknown>): Promise<boolean> {
  const locks = globalThis.navigator?.locks
  if (!locks || isOurs) return true
  await whenOpened()
  const channel = new BroadcastChannel('stores')
  // oxlint-disable-next-line unicorn/require-post-message-target-origin -- a channel has but its own
  if (isInFront()) channel.postMessage('')
  return new Promise((settle, fail) => {
    const wait = AbortSignal.timeout(2000) // a page that is just being reloaded lets go late
    const hold = () => {
      isOurs = true
      startAnewWhenBack()
      settle(true)
      return new Promise<void>((letGo) => letGoWhenAsked(channel, save, letGo))
    }
    const giveUp = (error: unknown) => (isNamed(error, 'AbortError', 'TimeoutError') ? settle(false) : fail(error))
    locks.request('stores', { signal: wait }, hold).catch(giveUp)
  })
}

/** For `openDB`: a tab that has let the stores go must not keep the next one, of a newer build, from changing them. */
export const lettingGo = {
  blocking: (_version: number, _next: number | null, { target }: Event) => (target as IDBDatabase).close(),
}

/**
 * What was asked of a database. Browsers cut all connections when they find the disk full, and may then leave what was on its way
 * without an answer for good.
 */
export async function unlessCut<Result>(database: EventTarget, answer: Promise<Result>): Promise<Result> {
  const listening = new AbortController()
  const { signal } = listening
  const cut = new Promise<never>((_, fail) =>
    database.addEventListener('close', () => fail(new Error('The browser has closed the database')), { signal }),
  )
  return Promise.race([answer, cut]).finally(() => listening.abort())
}

/** The user has switched off what pages may keep, or has an iPhone in Lockdown Mode. */
export const isStorageBlocked = (error: unknown): boolean =>
  isNamed(error, 'SecurityError') || !('indexedDB' in globalThis)
/** Also where it is the cause of another error. */
export const isStorageFull = (error: unknown): boolean =>
  isNamed(error, 'QuotaExceededError') || (error instanceof Error && isStorageFull(error.cause))

/**
 * Browsers clear the storage of sites that are seldom visited, unless they have promised not to. They say no to a site
 * that they hardly know, and yes later.
 */
export async function keepStorage(): Promise<void> {
  const storage = globalThis.navigator?.storage
  if (!storage?.persist) return
  try {
    if (!(await storage.persisted())) await storage.persist()
  } catch (error) {
    console.error('storage may be cleared:', error)
  }
}

/**
 * iPhones delete what a page keeps after seven days without a visit, unless it was added to the Home Screen. No other browser
 * knows `standalone`.
 */
export const isDeletedWhenUnused = (): boolean =>
  !globalThis.nativePlatform && 'standalone' in navigator && !navigator.standalone

/** On iPhones an app on the home screen has none of what the browser keeps. */
export const isApartFromBrowser = (): boolean =>
  !globalThis.nativePlatform && !!Reflect.get(globalThis.navigator ?? {}, 'standalone')

/** A private one loses all that it keeps when it is closed, and pages can't see which one is private. */
export const isInTab = (): boolean =>
  !globalThis.nativePlatform && !globalThis.matchMedia?.('(display-mode: standalone)').matches

/** The user comes back to the page. */
export function onForeground(listener: () => void): void {
  globalThis.document?.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'visible') listener()
  })
}
