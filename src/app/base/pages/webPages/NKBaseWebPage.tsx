import { Button } from 'antd-mobile'
import {
  ArrowLeft,
  ArrowRight,
  ChevronLeft,
  CircleStop,
  Ellipsis,
  RotateCw,
  ShieldAlert,
  WifiOff,
  X,
} from 'lucide-react'
import { createRef, type CSSProperties, type ReactNode } from 'react'
import { _t, AppConfig, iOS } from '@core/globals'
import { platform } from '@platform'
import { openWebView, type WebView } from '../../../../platform/webView'
import { passEntriesOfSite } from '../../ui/navigation/back'
import { BasePage, type NavBarProps } from '../../ui/BasePage'
import { EmptyView, IconButton } from '../../ui/controls'
import { UIMgr } from '../../ui/navigation/navigation'
import { Popup } from '../../ui/Popup'
import { Spinner } from '../../ui/Spinner'
import { guardKeyboard } from './guardKeyboard'
import './webPage.css'

export interface WebPageProps extends NavBarProps {
  defaultUrl?: string
  showNavButtons?: boolean
  showPopBackButton?: boolean
  injectedJavaScript?: string
}

interface State {
  bar: 'title' | 'address' | 'buttons'
  InputUrlText: string
  run: 'idle' | 'loading' | 'edited'
  nativeTitle: string
  nowUrl: string
  canGoBack: boolean
  canGoForward: boolean
  /** How far the bar has collapsed: 0 to 1. */
  scaling: number
  showPopOutView: boolean
  /** What the site waits for. */
  note?: string
  /** Why no page shows. */
  obstacle?: keyof typeof obstacleIcons
}

const obstacleIcons = { offline: WifiOff, expelled: ShieldAlert }

/** Foreign pages alone: a page of the app's own origin, or a script as address, would reach the wallet. */
export function isForeignPage(address: string): boolean {
  const url = URL.parse(address)
  return url !== null && /^https?:$/.test(url.protocol) && url.origin !== location.origin
}

/** A web page in the app, under a bar with its title, its address or the buttons of a browser. */
export class NKBaseWebPage<P extends WebPageProps = WebPageProps> extends BasePage<P, State> {
  override state: State = {
    bar: 'title',
    InputUrlText: this.props.defaultUrl ?? '',
    run: 'loading',
    nativeTitle: '',
    nowUrl: '',
    canGoBack: false,
    canGoForward: false,
    scaling: 0,
    showPopOutView: false,
  }
  private place = createRef<HTMLDivElement>()
  private endGuard?: () => void
  protected baseWebview: WebView | null = null
  protected WebSource = this.props.defaultUrl
  /** Shown by `popViewIn`. */
  protected PopViewPage: ReactNode = null
  protected onPopViewCancel: (() => void) | null = null

  /** Whether the title opens it. */
  protected get hasAddressBar(): boolean {
    return true
  }
  /** Gets every text that the web page posts, with the page's origin. */
  onReceiveWebMessage?(text: string, origin: string): void
  /** The view leaves the web page that it showed. */
  protected onWebViewLoadStart(): void {}

  override componentDidMount() {
    super.componentDidMount()
    this.endGuard = guardKeyboard(this.place.current!, () => this.expelPage())
    void this.openView().then(() => this.WebSource && this.loadPage(this.WebSource))
  }

  /** An empty one, ready for its first page. */
  private async openView(): Promise<void> {
    const view = openWebView(this.place.current!)
    this.baseWebview = view
    view.onLoadRequest((url) => this.onShouldStartLoadWithRequest(url))
    view.onMessage((text, origin) => this.onReceiveWebMessage?.(text, origin))
    view.onScroll((top) => this.onWebViewScroll(top))
    let wasLoading = false
    view.onNavigate(({ url, title, loading, ...history }) => {
      if (loading && !wasLoading) this.onWebViewLoadStart()
      wasLoading = loading
      this.setState(({ run }) => ({
        ...history,
        nowUrl: url,
        nativeTitle: title,
        run: loading ? 'loading' : run === 'edited' ? run : 'idle',
      }))
    })
    const script = await this.scriptToInject()
    if (script) await view.documentStart(script)
  }
  private expelPage() {
    this.baseWebview?.close()
    this.onWebViewLoadStart()
    this.setState({ obstacle: 'expelled', run: 'idle' })
    void this.openView()
  }

  /** Runs once in every page of the view, before the page's own scripts. */
  protected async scriptToInject(): Promise<string | undefined> {
    return this.props.injectedJavaScript
  }

  override componentWillUnmount() {
    this.endGuard?.()
    this.baseWebview?.close()
    this.baseWebview = null
    super.componentWillUnmount()
    setTimeout(passEntriesOfSite)
  }

  protected loadPage(url: string) {
    if (!this.onShouldStartLoadWithRequest(url)) return
    this.WebSource = url
    if (navigator.onLine) this.showPage()
    else this.setState({ obstacle: 'offline' })
  }
  /** Also without a network: the page may be on this very computer. */
  private showPage() {
    this.setState({ obstacle: undefined })
    if (this.WebSource) this.baseWebview?.load(this.WebSource)
  }

  onShouldStartLoadWithRequest(url: string): boolean {
    if (iOS && /^alipays?:\/\/alipayclient/.test(url)) {
      // The payment app returns to the scheme that the address names
      location.assign(url.replace(/(?<=.)alipays/, AppConfig.iOSAppUrlScheme))
      return false
    }
    return isForeignPage(url)
  }

  onWebViewScroll(top: number) {
    if (this.state.bar === 'title') this.setState({ scaling: Math.min(Math.max(top / 50, 0), 1) })
  }

  /** To the origin that asked, which need not be the one that the view shows by now. */
  sendDataToWebView(text: string, origin: string) {
    this.baseWebview?.post(text, origin)
  }

  onPopBackButtonClicked() {
    const { canGoBack, nowUrl } = this.state
    if (canGoBack && nowUrl !== this.WebSource) this.baseWebview?.back()
    else UIMgr.pop()
  }

  onShowInputUrlPadButtonClicked() {
    this.setState({ bar: 'address', run: 'edited' })
  }

  private onCustomWebViewNavButtonClicked() {
    const { run, InputUrlText } = this.state
    if (run === 'loading') return this.baseWebview?.stop()
    this.loadPage(/^[a-z]+:\/\//i.test(InputUrlText) ? InputUrlText : `https://${InputUrlText}`)
  }

  // The panel that slides over the web page

  /** Waits under a text that covers nothing: the user may leave. Rejects with `PROMISE_TIMEOUT` after the limit in ms. */
  async waitOpenly<T>(promise: Promise<T>, note: string, limit?: number): Promise<T> {
    this.setState({ note })
    try {
      return await this.waitFor(promise, { limit })
    } finally {
      this.setState((now) => (now.note === note ? { ...now, note: undefined } : now))
    }
  }

  popViewIn() {
    this.setState({ showPopOutView: true })
  }
  popViewOut() {
    this.setState({ showPopOutView: false })
  }
  onPopViewCancelButtonClicked() {
    const cancel = this.onPopViewCancel
    this.onPopViewCancel = null
    cancel?.()
    this.popViewOut()
  }

  /** What the app calls the site, until it opens. */
  protected get siteName(): string | undefined {
    return undefined
  }
  /**
   * A page chooses its title, but not its host. A browser tells no title, and not always that the page has gone on by itself:
   * it may be anybody's by then. So it isn't named where the user hasn't chosen it.
   */
  protected renderTitle(): ReactNode {
    const { nativeTitle, nowUrl, run } = this.state
    const host = URL.parse(nowUrl)?.host
    if (!host && run !== 'idle') return this.siteName
    if (!host || !(this.hasAddressBar || platform.webView)) return _t('webPage.unnamed')
    return (
      <>
        <span className="host">
          <bdi dir="ltr">{host}</bdi>
        </span>
        {nativeTitle && <small> {nativeTitle}</small>}
      </>
    )
  }

  protected renderInsteadOfSite(): ReactNode {
    const { obstacle } = this.state
    if (!obstacle) return null
    return (
      <EmptyView icon={obstacleIcons[obstacle]} title={_t(`webPage.${obstacle}`)} text={_t(`webPage.${obstacle}Msg`)}>
        <Button color="primary" onClick={() => this.showPage()}>
          {_t('common.tryAgain')}
        </Button>
      </EmptyView>
    )
  }

  override renderPage() {
    const { bar, scaling, showPopOutView, run, nowUrl, note } = this.state
    const instead = this.renderInsteadOfSite()
    const bars = {
      title: () => this.renderTitleBar(),
      address: () => this.renderAddressBar(),
      buttons: () => this.renderButtons(),
    }
    return (
      <>
        <header className="header web-bar" style={{ '--scaling': bar === 'title' ? scaling : 0 } as CSSProperties}>
          {bars[bar]()}
        </header>
        {instead && <main>{instead}</main>}
        {/* Nothing that a site asks for covers the bar: it leads out */}
        <div className="web-body" hidden={!!instead}>
          <main className="web-view" inert={showPopOutView}>
            <div ref={this.place} />
          </main>
          {run === 'loading' && nowUrl && <Spinner />}
          {note && (
            <div className="toast busy" role="status">
              <Spinner />
              {note}
            </div>
          )}
          <Popup
            inPlace
            visible={showPopOutView}
            onCancel={() => this.onPopViewCancelButtonClicked()}
            afterClose={() => !this.onPopViewCancel && (this.PopViewPage = null)}
          >
            {this.PopViewPage}
          </Popup>
        </div>
      </>
    )
  }

  _renderMoreNavButton(): ReactNode {
    return <IconButton icon={Ellipsis} label={_t('common.more')} onPress={() => this.setState({ bar: 'buttons' })} />
  }

  private renderTitleBar() {
    const { showPopBackButton = true, showNavButtons = true } = this.props
    const title = this.renderTitle()
    return (
      <div className="bar">
        {showPopBackButton && (
          <IconButton icon={X} label={_t('common.close')} onPress={() => this.onPopBackButtonClicked()} />
        )}
        <h1>
          {title && this.hasAddressBar ? (
            <button type="button" onClick={() => this.onShowInputUrlPadButtonClicked()}>
              {title}
            </button>
          ) : (
            title
          )}
        </h1>
        {showNavButtons && this._renderMoreNavButton()}
      </div>
    )
  }

  private renderAddressBar() {
    const { run, InputUrlText } = this.state
    const [icon, label] = (
      {
        edited: [ArrowRight, 'webPage.open'],
        loading: [X, 'webPage.stop'],
        idle: [RotateCw, 'webPage.reload'],
      } as const
    )[run]
    return (
      <form
        className="pair"
        onSubmit={(event) => {
          event.preventDefault()
          this.onCustomWebViewNavButtonClicked()
        }}
      >
        <IconButton icon={ChevronLeft} label={_t('common.back')} onPress={() => this.setState({ bar: 'title' })} />
        <input
          type="text"
          inputMode="url"
          autoCapitalize="off"
          autoCorrect="off"
          autoFocus
          aria-label={_t('webPage.address')}
          value={InputUrlText}
          onChange={({ target }) => this.setState({ InputUrlText: target.value, run: 'edited' })}
        />
        <IconButton icon={icon} label={_t(label)} onPress={() => this.onCustomWebViewNavButtonClicked()} />
      </form>
    )
  }

  private renderButtons() {
    const { canGoBack, canGoForward } = this.state
    const view = this.baseWebview
    return (
      <div className="pair">
        <IconButton icon={ArrowLeft} label={_t('common.back')} disabled={!canGoBack} onPress={() => view?.back()} />
        <IconButton
          icon={ArrowRight}
          label={_t('webPage.forward')}
          disabled={!canGoForward}
          onPress={() => view?.forward()}
        />
        <IconButton icon={RotateCw} label={_t('webPage.reload')} onPress={() => view?.reload()} />
        <IconButton icon={CircleStop} label={_t('webPage.stop')} onPress={() => view?.stop()} />
        <IconButton icon={X} label={_t('webPage.hideButtons')} onPress={() => this.setState({ bar: 'title' })} />
      </div>
    )
  }
}

export { NKBaseWebPage as CommonWebPage }
