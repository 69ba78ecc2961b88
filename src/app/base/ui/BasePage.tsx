import { ChevronLeft, X } from 'lucide-react'
import {
  Component,
  createContext,
  useCallback,
  useContext,
  useEffect,
  useRef,
  type ContextType,
  type ReactNode,
} from 'react'
import { addAppEventListener, sendAppEvent, type AppEvent, type Subscription } from '@core/events'
import { _t, Alert, Android, AppLanguage, passwordPrompt, type AlertButton } from '@core/globals'
import { PROMISE_TIMEOUT } from '@core/tools'
import { type Notice, untilRight } from '@core/untilRight'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { platform } from '@platform'
import type { Destination, ParamsArgument, RouteName } from '../routes'
import { IconButton } from './plainControls'
import { isModal, SceneContext, UIMgr } from './navigation/navigation'
import { OverlayState, PageOverlay, ToastPosition } from './overlay'

export type AppState = 'active' | 'background'
type BusyConfig = string | { title?: string; spaceTouch?(): void; duration?: number }
interface Wait<T> {
  /** Shown, with a turning circle, while the promise is pending. */
  busy?: string
  /** In ms; then the wait rejects with `PROMISE_TIMEOUT`. */
  limit?: number
  /** Gets an answer that came after the limit. */
  late?(value: T): void
}

/** When a new payment is asked for: most chains have it in a block by then, and its row asks only each minute. */
export const SOON = [6_000, 15_000, 30_000, 45_000]

/** What a page offers to the components inside it. */
export type Page = Omit<BasePage, keyof Component>
const PageContext = createContext<Page | null>(null)

export function usePage(): Page {
  const page = useContext(PageContext)
  if (!page) throw new Error('No page around this component')
  return page
}

/** Each open page; the index is the key of its registration with the language manager. */
let lastPageIndex = 0

/** Base of everything that has a route. What stands inside a page is a function component. */
export class BasePage<P = object, S = object> extends Component<P, S> {
  static override contextType = SceneContext
  declare context: ContextType<typeof SceneContext>

  readonly PageIndex = ++lastPageIndex
  didMount = false
  private hasClosed = false
  protected overlay = new OverlayState()
  private timers = new Set<number>()
  private subscriptions = new Set<Subscription>()
  private ActivitySpaceTouch: (() => void) | null = null

  /** The route under which the page is open. While another page covers it, `pushPage` and its kin do nothing. */
  get _pageSceneKey(): string {
    return this.context?.name ?? ''
  }

  renderPage(): ReactNode {
    return null
  }

  protected frame(): ReactNode {
    return this.renderPage()
  }

  override componentDidMount(): void {
    this.didMount = true
    this.hasClosed = false
    AppLanguage.addRefreshFunc({ page: this.PageIndex, refreshFunc: () => this.setLanguageSetting() })
    document.addEventListener('visibilitychange', this.watch)
    this.subscriptions.add({ remove: UIMgr.subscribe(this.watch) })
  }

  override componentWillUnmount(): void {
    this.didMount = false
    this.hasClosed = true
    this.clearAllTimer()
    this.clearAllEvent()
    AppLanguage.removeRefreshFunc(this.PageIndex)
    document.removeEventListener('visibilitychange', this.watch)
  }

  override render(): ReactNode {
    return (
      <PageContext value={this}>
        {this.frame()}
        <PageOverlay of={this.overlay} onTouch={() => this.onActivitySpaceViewTouched()} />
      </PageContext>
    )
  }

  refreshPage(): void {
    this.forceUpdate()
  }
  setLanguageSetting(): void {
    this.refreshPage()
  }
  _handleAppStateChange(_state: AppState): void {}
  /** The user sees the page again: the phone was taken out, or what lay over the page has closed. */
  protected onFront(): void {}
  protected isInFront = true
  private watch = (event?: Event) => {
    const isVisible = document.visibilityState === 'visible'
    if (event) this._handleAppStateChange(isVisible ? 'active' : 'background')
    const isInFront = isVisible && UIMgr.currentScene === this._pageSceneKey
    if (isInFront && !this.isInFront) this.onFront()
    this.isInFront = isInFront
  }

  // Delays and events end with the page

  runDelay<A extends unknown[]>(run: (...argument: A) => void, ms: number, ...argument: A): number {
    const timer = window.setTimeout(() => {
      this.timers.delete(timer)
      run(...argument)
    }, ms)
    this.timers.add(timer)
    return timer
  }

  /** For what was just sent, since nothing tells when it has its block. Ends the looks of an earlier call. */
  lookSoon(look: () => void, times: readonly number[] = SOON): void {
    for (const timer of this.looks) this.cleanDelayTimer(timer)
    this.looks = times.map((ms) => this.runDelay(look, ms))
  }
  private looks: number[] = []

  /** Never resolves once the page has closed. */
  pause(ms: number): Promise<void> {
    return new Promise((resolve) => this.runDelay(resolve, ms))
  }

  cleanDelayTimer(timer: number | undefined): void {
    if (timer === undefined) return
    this.timers.delete(timer)
    clearTimeout(timer)
  }

  clearAllTimer(): void {
    for (const timer of this.timers) clearTimeout(timer)
    this.timers.clear()
  }

  addEvent<E extends AppEvent>(...[name, handler]: Parameters<typeof addAppEventListener<E>>): Subscription {
    const subscription = addAppEventListener(name, handler)
    this.subscriptions.add(subscription)
    return subscription
  }

  addEvents<E extends AppEvent>(names: E[], handler: Parameters<typeof addAppEventListener<E>>[1]): Subscription[] {
    return names.map((name) => this.addEvent(name, handler))
  }

  sendEvent<E extends AppEvent>(...event: Parameters<typeof sendAppEvent<E>>): void {
    sendAppEvent(...event)
  }

  clearAllEvent(): void {
    for (const subscription of this.subscriptions) subscription.remove()
    this.subscriptions.clear()
  }

  // Toasts

  toastMessage(text: string, ms = 2000, position: ToastPosition = ToastPosition.BOTTOM): void {
    const { message, messageVisible } = this.overlay.shown
    if (messageVisible) return
    this.overlay.set({ message: { text, position } })
    if (message) return // the first call's times hold
    this.runDelay(() => this.overlay.set({ messageVisible: true }), 200)
    this.runDelay(() => this.overlay.set({ message: null, messageVisible: false }), ms)
  }

  /** A turning circle with a text, until `hideActivityToast`. A second call keeps the first one's time limit. */
  showActivityToast(text: string, onTouch?: () => void, ms?: number): void {
    this.ActivitySpaceTouch = onTouch ?? null
    const shows = this.overlay.shown.busy !== null
    this.overlay.set({ busy: { text } })
    if (!shows && ms !== undefined) this.busyLimit = this.runDelay(() => this.hideActivityToast(), ms)
  }
  private busyLimit?: number

  /** At once, even before the toast is drawn. */
  get isBusy(): boolean {
    return this.overlay.shown.busy !== null
  }

  changeActivityToastText(text: string): void {
    if (this.overlay.shown.busy) this.overlay.set({ busy: { text } })
  }

  hideActivityToast(): void {
    this.cleanDelayTimer(this.busyLimit)
    this.overlay.set({ busy: null })
  }

  onActivitySpaceViewTouched(): void {
    if (this.overlay.shown.busy) this.ActivitySpaceTouch?.()
  }

  showActivityToastT2(config: BusyConfig): void {
    const { title = '', spaceTouch, duration } = typeof config === 'string' ? { title: config } : config
    this.showActivityToast(title, spaceTouch, duration)
  }
  changeActivityToastTextT2(config: BusyConfig): void {
    this.changeActivityToastText((typeof config === 'string' ? config : config.title) ?? '')
  }
  hideActivityToastT2(): void {
    this.hideActivityToast()
  }

  setProgressIndeterminate(): void {
    this.overlay.set({ progress: 'turning' })
  }
  /** @param fraction 0 to 1 */
  setProgressValue(fraction: number): void {
    this.overlay.set({ progress: fraction })
  }
  hideProgressView(): void {
    this.overlay.set({ progress: null })
  }

  async copy(text: string, toast = _t('common.copied'), ms = 1000): Promise<void> {
    try {
      await navigator.clipboard.writeText(text)
      this.toastMessage(toast, ms, ToastPosition.CENTER)
    } catch {
      this.toastMessage(_t('common.copyFailed'), 2000, ToastPosition.CENTER)
    }
  }

  /** Waits for a server, a card or a device, with a busy toast and a time limit. */
  async waitFor<T>(promise: Promise<T>, { busy, limit, late }: Wait<T> = {}): Promise<T> {
    if (busy !== undefined) this.showActivityToast(busy)
    let timer: number | undefined
    const timeUp = new Promise<never>((_, reject) => {
      if (limit === undefined) return
      timer = window.setTimeout(() => {
        reject(PROMISE_TIMEOUT)
        if (late) promise.then(late, () => {})
      }, limit)
    })
    try {
      return await Promise.race([promise, timeUp])
    } finally {
      clearTimeout(timer)
      if (busy !== undefined) this.hideActivityToast()
    }
  }

  // Questions

  passwordPrompt(title = _t('common.inputPassword'), message = ''): Promise<string> {
    return UIMgr.lock && UIMgr.lock !== this ? Promise.reject('cancel') : passwordPrompt(title, message)
  }

  /** The wallet's password, or null when the user gives up. */
  passwordOf(wallet: HDWallet, title: string, message: string, ...wrong: Notice | []): Promise<string | null> {
    const [notice = _t('common.walletAccountPwIncorrect'), ...more] = wrong
    const ask = () => this.passwordPrompt(title, message)
    return untilRight(ask, (password) => this.checkPassword(wallet, password), notice, ...more)
  }
  /** Takes a second, in which nothing else can be tapped. */
  checkPassword(wallet: HDWallet, password: string): Promise<boolean> {
    return this.waitFor(wallet.checkPassword(password), { busy: _t('common.checkingPassword') })
  }

  /** Rejects without a reason. */
  customPasswordPrompt(): Promise<string> {
    return this.passwordPrompt().catch(() => Promise.reject())
  }

  showAlert(title: string, ...rest: [message?: string, ...buttons: AlertButton[]] | AlertButton[]): void {
    const [first, ...others] = rest
    const buttons = [typeof first === 'string' ? undefined : first, ...others].filter((b) => typeof b === 'object')
    Alert(title, typeof first === 'string' ? first : undefined, buttons)
  }

  /** Opens a sheet at the foot of the page. Its height is its content's, unless given. */
  showPrompt(content: ReactNode, height?: number): void {
    this.overlay.set({ sheet: { content, height }, sheetOpen: true })
  }
  /** @param then runs once the sheet has closed */
  dismissPrompt(then?: () => void): void {
    if (this.overlay.shown.sheet) this.overlay.set({ sheetOpen: false, afterSheet: then })
    else then?.()
  }

  /** What a card page does once NFC may be used. */
  _startNFC(): void {}

  /** For pages that read a card: asks for the phone's switch, and rejects without NFC. */
  async startNFCAfterCheckSupportAndEnable(): Promise<void> {
    const { nfc } = platform
    try {
      await nfc.isSupported()
    } catch {
      this.showAlert(_t('nfcManager.noNFC'))
      return Promise.reject('Not support NFC!')
    }
    if (Android && !(await nfc.isEnabled())) {
      this.showAlert(
        _t('nfcManager.notEnable'),
        _t('nfcManager.notEnableMsg'),
        { text: _t('nfcManager.cancel'), style: 'cancel', onPress: () => UIMgr.pop() },
        { text: _t('nfcManager.toOpenNFC'), style: 'destructive', onPress: () => nfc.openSettings() },
      )
    }
    this._startNFC()
  }

  // Navigation, only while the user sees this page

  /** After a late answer another page may have the name of the one that has asked. */
  runInCurrentScene(run: () => void): void {
    if (UIMgr.currentScene === this._pageSceneKey && !this.hasClosed) run()
  }
  pushPage<Name extends RouteName>(name: Name, ...params: ParamsArgument<Name>): void {
    this.runInCurrentScene(() => UIMgr.push(name, ...params))
  }
  openPage(destination: Destination): void {
    this.runInCurrentScene(() => UIMgr.open(destination))
  }
  popPage(result?: object): void {
    this.runInCurrentScene(() => UIMgr.pop(result))
  }
  popToPage(name: RouteName, result?: object): void {
    this.runInCurrentScene(() => UIMgr.popTo(name, result))
  }
  popAndPush(name: RouteName): void {
    this.runInCurrentScene(() => UIMgr.popAndPush(name))
  }
}

export interface NavBarProps {
  navTitle?: string
  showNavBar?: boolean
  showBackButton?: boolean
  /** Where the back button leads, when not to the page below. */
  popBackToPageKey?: RouteName
}

/** A page with a bar above a body that scrolls, and perhaps buttons at its foot. */
export class NavBarPage<P = object, S = object> extends BasePage<P & NavBarProps, S> {
  renderNavigationTitle(): ReactNode {
    return this.props.navTitle
  }
  navigationLeftButton(): ReactNode {
    if (this.props.showBackButton === false) return null
    const [icon, label] = isModal(this._pageSceneKey) ? [X, _t('common.close')] : [ChevronLeft, _t('common.back')]
    return <IconButton icon={icon} label={label} onPress={() => this.pagePopBack()} />
  }
  navigationRightButton(): ReactNode {
    return null
  }
  /** Stands below the bar and makes the header a deep one. For homes only. */
  renderHeader(): ReactNode {
    return null
  }
  renderFoot(): ReactNode {
    return null
  }

  pagePopBack(): void {
    const { popBackToPageKey } = this.props
    if (popBackToPageKey) UIMgr.popTo(popBackToPageKey)
    else UIMgr.pop()
  }

  protected override frame(): ReactNode {
    const { showNavBar = true } = this.props
    const title = this.renderNavigationTitle()
    const below = this.renderHeader()
    const foot = this.renderFoot()
    return (
      <>
        {showNavBar && (
          <header className={below ? 'header deep' : 'header'}>
            <div className="bar">
              {this.navigationLeftButton()}
              <h1 hidden={!title}>{title}</h1>
              {this.navigationRightButton()}
            </div>
            {below}
          </header>
        )}
        {/* Keys scroll what holds no control */}
        <main className="body" tabIndex={0}>
          {this.renderPage()}
          {foot && <BodyEnd />}
        </main>
        {foot && <footer className="foot">{foot}</footer>}
      </>
    )
  }
}

/** The foot may cut a page between two cards: then only its edge tells that there is more, such as a fee or a warning. */
function BodyEnd(): ReactNode {
  const end = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const root = end.current!.parentElement!
    const observer = new IntersectionObserver(
      (entries) => root.classList.toggle('goes-on', !entries.at(-1)!.isIntersecting),
      { root, rootMargin: '0px 0px 16px' }, // the last card's own margin
    )
    observer.observe(end.current!)
    return () => observer.disconnect()
  }, [])
  return <div ref={end} />
}

/** Calls the handler for an event while the component is drawn. */
export function useAppEvent<E extends AppEvent>(...[name, handler]: Parameters<typeof addAppEventListener<E>>): void {
  const latest = useRef(handler)
  useEffect(() => void (latest.current = handler))
  useEffect(() => {
    const subscription = addAppEventListener<E>(name, (...payload) => latest.current(...payload))
    return () => subscription.remove()
  }, [name])
}

/** Starts a delay that ends with the component. Returns how to cancel it. */
export function useDelay(): (run: () => void, ms: number) => () => void {
  const timers = useRef(new Set<number>())
  useEffect(() => {
    const { current } = timers
    return () => current.forEach(clearTimeout)
  }, [])
  return useCallback((run, ms) => {
    const timer = window.setTimeout(() => {
      timers.current.delete(timer)
      run()
    }, ms)
    timers.current.add(timer)
    return () => clearTimeout(timer)
  }, [])
}
