import {
  createContext,
  memo,
  useContext,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
  useSyncExternalStore,
  type ReactNode,
} from 'react'
import { flushSync } from 'react-dom'
import { focusedInPage, focusPage } from './layers'
import { NotLoaded, PageBoundary } from './PageBoundary'
import { Opening } from '../Spinner'
import type { CoinParams, Destination, PageComponent, Params, ParamsArgument, RouteName } from '../../routes'

/** One open screen. Its parameters are the page's properties and may be live models. */
export interface Scene {
  id: number
  name: RouteName
  params: object
}

interface State {
  scenes: readonly Scene[]
  tab: Tab
  /** The tabs that were opened so far, each with what was handed to it. */
  tabs: Partial<Record<Tab, object>>
  drawer: boolean
  /** The next page's code is on its way. */
  isOpening: boolean
}

/** Back closes overlays of the page on top, then the page. */
interface BackHandler {
  scene: number | null // null: an overlay of the whole app
  /** It asks for a text, such as a password. */
  isPrompt?: boolean
  close(): void
}

const tabRoutes = ['tabAssessmentHome', 'tabDiscovery', 'DExchange', 'AiChat', 'tabUserHome'] as const
export type Tab = (typeof tabRoutes)[number]
export const isTab = (name: string): name is Tab => tabRoutes.some((tab) => tab === name)

/** Short tasks: they rise over the page that opens them, which stays in sight. */
const modalRoutes: readonly RouteName[] = [
  'NKSTV2PrintTokenPage',
  'NKSTV2BurnTokenPage',
  'NKSTV2OwnerSendTokenPage',
  'NKSTV2RequestChangeAdminPage',
  'NKSTV2FrozenAccountPage',
  'NKSTV2WipeAccountPage',
]
export const isModal = (name: string): boolean => modalRoutes.some((route) => route === name)

const RESULT_DELAY = 800 // the way back has ended by then

/** On iPhones the finger itself slides the page away, and the app is told afterwards: another slide would bring it back. */
const hasSlid = () => window.event instanceof PopStateEvent && window.event.hasUAVisualTransition

let lastId = 0
const newScene = (name: RouteName, params: object = {}): Scene => ({ id: ++lastId, name, params })

export class UserInterfaceMgr {
  LastPushedPage: RouteName | null
  LastPopPage: RouteName | null = null
  LastPopToPage: RouteName | null = null
  /** Brings a route's page; set by the component that draws the stack. */
  loadPage?: (name: Exclude<RouteName, 'DrawerHomePage'>) => Promise<PageComponent>
  /** What asks for the PIN. Until it has it, no other page asks for a password. */
  lock: object | null = null
  /** The pages whose code has come. */
  readonly pages = new Map<RouteName, PageComponent>()
  private state: State
  private shown: State // lags behind `state` while a page slides in
  private listeners = new Set<() => void>()
  private backHandlers: BackHandler[] = []

  constructor(
    readonly HomePage: Tab,
    bottom: RouteName = 'DrawerHomePage',
  ) {
    this.LastPushedPage = HomePage
    this.state = {
      scenes: [newScene(bottom)],
      tab: HomePage,
      tabs: { [HomePage]: {} },
      drawer: false,
      isOpening: false,
    }
    this.shown = this.state
  }

  /** The name of the page that the user sees: a tab's key when no page covers the tabs. */
  get currentScene(): RouteName {
    return this.top.name === 'DrawerHomePage' ? this.state.tab : this.top.name
  }

  canPagePush(name: RouteName): boolean {
    return this.currentScene !== name
  }

  push<Name extends RouteName>(name: Name, ...[params]: ParamsArgument<Name>): void {
    this.pushScene(name, params)
  }

  pushForCoin<Name extends RouteName>(name: Name, params: CoinParams<Name>): void {
    this.pushScene(name, params)
  }

  open<Name extends RouteName>([name, params]: Destination | readonly [Name, Params<Name>]): void {
    this.pushScene(name, params)
  }

  /** Every way to open a page ends here, with its parameters checked. */
  pushScene(name: RouteName, params?: object): void {
    if (!this.canPagePush(name)) return
    this.LastPushedPage = name
    this.LastPopToPage = null
    this.slide('forward', [...this.state.scenes, newScene(name, params)])
  }

  pop(result?: object): void {
    this.LastPushedPage = null
    if (this.state.scenes.length > 1) {
      this.LastPopPage = this.currentScene
      this.slide('back', this.state.scenes.slice(0, -1))
    }
    this.deliver(result)
  }

  /** The page below comes with the result: what is tapped there before would not know it. */
  popWith(result: object): void {
    const below = this.state.scenes.at(-2)
    if (below) this.state = { ...this.state, ...this.given(below, result) }
    this.pop()
  }

  /** Back to the last page of that name, or to the bottom when none is open. */
  popTo(name: RouteName, result?: object): void {
    this.LastPushedPage = null
    if (!this.canPagePush(name)) return
    this.LastPopToPage = name
    const { scenes } = this.state
    const steps = this.numWithSceneKey(name) || scenes.length - 1
    if (steps > 0) this.slide('back', scenes.slice(0, scenes.length - steps))
    this.deliver(result)
  }

  /** How many pages to close to reach the route; 0 when it is not below the current page. */
  numWithSceneKey(name: RouteName): number {
    const { scenes } = this.state
    return scenes.length - 1 - Math.max(scenes.map((scene) => scene.name).lastIndexOf(name), 0)
  }

  /** To the open page or the tab of that name, else opens it. */
  jump<Name extends RouteName>(name: Name, params?: Partial<Params<Name>>): void {
    const { scenes } = this.state
    const open = scenes.findLastIndex((scene) => scene.name === name)
    if (isTab(name)) {
      this.slide('back', scenes.slice(0, 1), this.inTab(name, params))
    } else if (open < 0) {
      this.pushScene(name, params)
    } else {
      const target = scenes[open]!
      this.slide('back', [...scenes.slice(0, open), { ...target, params: { ...target.params, ...params } }])
    }
  }

  replace<Name extends RouteName>(name: Name, ...[params]: ParamsArgument<Name>): void {
    this.slide('forward', [...this.state.scenes.slice(0, -1), newScene(name, params)])
  }

  reset<Name extends RouteName>(name: Name, ...[params]: ParamsArgument<Name>): void {
    this.slide('forward', [newScene(name, params)])
  }

  popAndPush(name: RouteName): void {
    this.LastPushedPage = name
  }

  drawerOpen = (): void => this.show({ drawer: true })
  drawerClose = (): void => this.show({ drawer: false })
  selectTab = (tab: Tab): void => this.show(this.inTab(tab))

  /** Says what the system's back request closes first. Returns how to take it back. */
  onBack(handler: BackHandler): () => void {
    this.backHandlers.push(handler)
    this.notify()
    return () => void (this.backHandlers = this.backHandlers.filter((other) => other !== handler))
  }

  /** The system's back request. False when nothing was left to close. */
  back(): boolean {
    if (this.closeOverlay()) return true
    if (this.state.scenes.length < 2) return false
    this.pop()
    return true
  }

  /** Closes what lies over the page on top, never the page. False when nothing does. */
  closeOverlay(): boolean {
    const handler = this.backHandlers.findLast(({ scene }) => scene === null || scene === this.top.id)
    handler?.close()
    return handler !== undefined
  }

  /** Cancels what asks for a text: it would lie over the lock, with the amount that it signs and a password that may be typed. */
  lockWith(lock: object): void {
    this.lock = lock
    for (const { isPrompt, close } of this.backHandlers) if (isPrompt) close()
  }

  /** What covers the tabs, and what is about to: a page whose code is still on its way comes unasked. */
  get pagesInFront(): readonly Scene[] {
    return this.state.scenes.slice(1)
  }

  /** How many back requests the app can answer. */
  get depth(): number {
    return this.state.scenes.length - 1 + this.backHandlers.length
  }

  subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener)
    return () => void this.listeners.delete(listener)
  }
  snapshot = (): State => this.shown

  /** Whether no other page and no other tab covers the one. */
  isOnTop({ id, name }: Pick<Scene, 'id' | 'name'>): boolean {
    const { scenes, tab } = this.shown
    return id === scenes.at(-1)!.id && (!isTab(name) || name === tab)
  }

  async load(name: RouteName): Promise<void> {
    if (this.hasCome(name) || name === 'DrawerHomePage' || !this.loadPage) return
    this.pages.set(name, await this.loadPage(name))
  }
  private hasCome(name: RouteName): boolean {
    return name === 'DrawerHomePage' || this.pages.has(name)
  }

  private get top(): Scene {
    return this.state.scenes.at(-1)!
  }

  private inTab(tab: Tab, params?: object): Partial<State> {
    const { tabs } = this.state
    return { tab, tabs: { ...tabs, [tab]: { ...tabs[tab], ...params } } }
  }

  private notify() {
    for (const listener of this.listeners) listener()
  }

  private show(change: Partial<State>) {
    this.state = { ...this.state, ...change }
    const { isOpening, scenes } = this.shown
    this.draw(isOpening ? { ...this.state, isOpening, scenes } : this.state)
  }

  private draw(shown: State) {
    this.shown = shown
    this.notify()
  }

  private slide(way: 'forward' | 'back', scenes: readonly Scene[], change: Partial<State> = {}) {
    const left = this.top
    this.state = { ...this.state, ...change, scenes }
    if (way === 'back') setTimeout(() => this.forget(), RESULT_DELAY)
    const { id, name } = this.top
    const slideIn = () => id === this.top.id && this.slideIn(way, left)
    if (way === 'forward') this.notify() // the phone's way back gets its entry while the user acts
    if (this.hasCome(name)) return void slideIn()
    // Its code comes first: from the start of a transition to the new page, the browser draws nothing
    this.draw({ ...this.shown, isOpening: true })
    this.load(name).then(slideIn, slideIn) // without its code, the page says so itself
  }

  private slideIn(way: 'forward' | 'back', left: Scene) {
    const { top, shown } = this
    if (shown.isOpening) this.draw({ ...shown, isOpening: false })
    const draw = () => flushSync(() => this.show({}))
    const wasShown = top.id === shown.scenes.at(-1)!.id && this.state.tab === shown.tab // back before the page had come
    if (wasShown || typeof document === 'undefined' || !document.startViewTransition || hasSlid()) return draw()
    const { classList } = document.documentElement
    classList.toggle('back', way === 'back')
    classList.toggle('upright', isModal((way === 'back' ? left : top).name))
    document.startViewTransition(draw).ready.catch(() => {}) // skipped: another page came at once
  }

  /** React keeps what it drew before the last time: a page that is gone, with the keys or words that it showed. */
  private forget() {
    this.shown = { ...this.shown }
    this.notify()
  }

  private deliver(result: object | undefined) {
    if (!result) return
    const { top } = this
    // A page that was left by then gives no other one its result
    setTimeout(() => this.show(this.given(top, result)), RESULT_DELAY)
  }
  private given({ id, name }: Scene, result: object): Partial<State> {
    const { scenes, tab } = this.state
    if (name === 'DrawerHomePage') return this.inTab(tab, result)
    const take = (scene: Scene) => (scene.id === id ? { ...scene, params: { ...scene.params, ...result } } : scene)
    return { scenes: scenes.map(take) }
  }
}

export const UIMgr = new UserInterfaceMgr('tabAssessmentHome')

/** The screen that a component stands in. */
export const SceneContext = createContext<Pick<Scene, 'id' | 'name'> | null>(null)

/** Whether the user sees the page that a component stands in. */
export function useIsOnTop(): boolean {
  const scene = useContext(SceneContext)
  return useSyncExternalStore(UIMgr.subscribe, () => !scene || UIMgr.isOnTop(scene))
}

/** While `active`, the system's back request calls `close`. */
export function useBack(active: boolean, close: () => void, of = UIMgr): void {
  const scene = useContext(SceneContext)?.id ?? null
  const latest = useRef(close)
  useEffect(() => void (latest.current = close))
  useEffect(() => (active ? of.onBack({ scene, close: () => latest.current() }) : undefined), [active, scene, of])
}

/** The phone's own way back leads where the button of the bar does. */
export function SystemBack({ to }: { to(): void }) {
  useBack(true, to)
  return null
}

/** A route's page. Its code is there when the page slides in; tabs load theirs here. */
export function RoutePage({ scene, of = UIMgr }: { scene: Scene; of?: UserInterfaceMgr }) {
  const { name, params } = scene
  const [Page, setPage] = useState<PageComponent | undefined>(() => of.pages.get(name))
  const [failure, setFailure] = useState<unknown>()
  useEffect(() => {
    if (!Page) of.load(name).then(() => setPage(() => of.pages.get(name)), setFailure)
  }, [Page, of, name])
  if (failure) throw new NotLoaded(undefined, { cause: failure })
  return <SceneContext value={scene}>{Page ? <Page {...params} /> : <Opening />}</SceneContext>
}

/** What is covered is drawn again when it shows. */
export const Still = memo(
  ({ children }: { still: boolean; children: ReactNode }) => children,
  (_, { still }) => still,
)

/** With its content skipped, the browser need not restyle a page just to hide it. */
export const outOfSight = { visibility: 'hidden', contentVisibility: 'hidden' } as const

/** Where the user left a covered page, and goes on when it shows again. Weak, since a field may hold a password. */
const lastControls = new WeakMap<Element, WeakRef<Element>>()

/** Draws the open pages. Covered ones stay mounted: their timers run, and events reach them. */
export function PageStack({ of = UIMgr, bottom }: { of?: UserInterfaceMgr; bottom?: ReactNode }) {
  const { scenes } = useSyncExternalStore(of.subscribe, of.snapshot)
  const topId = scenes.at(-1)!.id
  useLayoutEffect(() => {
    const page = document.getElementById(`page-${topId}`)!
    return () => {
      const control = focusedInPage()
      if (control && page.contains(control)) lastControls.set(page, new WeakRef(control))
    }
  }, [topId])
  useEffect(() => {
    // Screen readers go on in the page that came, unless one of its fields took the focus. In the next frame: the focus
    // needs the layout, which a list has yet to fill
    const frame = requestAnimationFrame(() => {
      const page = document.getElementById(`page-${topId}`)
      if (page && !page.contains(document.activeElement)) focusPage(lastControls.get(page)?.deref())
    })
    return () => cancelAnimationFrame(frame)
  }, [topId])
  return scenes.map((scene, i) => {
    const covered = scene.id !== topId
    const isBehindModal = i === scenes.length - 2 && isModal(scenes.at(-1)!.name)
    return (
      <div
        key={scene.id}
        id={`page-${scene.id}`}
        className={isModal(scene.name) ? 'page modal' : isBehindModal ? 'page behind' : 'page'}
        role="group"
        tabIndex={-1}
        inert={covered}
        aria-hidden={isBehindModal || undefined}
        style={covered && !isBehindModal ? outOfSight : undefined}
      >
        <PageBoundary onBack={i > 0 ? () => of.pop() : undefined}>
          {scene.name === 'DrawerHomePage' ? (
            bottom
          ) : (
            <Still still={covered}>
              <RoutePage scene={scene} of={of} />
            </Still>
          )}
        </PageBoundary>
      </div>
    )
  })
}
