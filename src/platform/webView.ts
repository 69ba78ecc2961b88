import { platform } from '.'

export interface WebViewState {
  /** Empty once the page has gone on by itself and the view may not know where. */
  url: string
  /** Empty when the view may not know it. */
  title: string
  loading: boolean
  canGoBack: boolean
  canGoForward: boolean
}

declare global {
  /** A test that drives the browser can do what a page can't: put a script into a foreign frame. */
  var __documentStart: ((script: string) => Promise<void>) | undefined
}

/**
 * A foreign web page inside the app. A frame posts to its parent. A native view offers `walletChannel.postMessage`, and
 * dispatches "message" events without a source: on iOS at the window, else at the document.
 */
export interface WebView {
  /** Runs the script before any of the page's own, in its main frame only, on every load from now on. */
  documentStart(script: string): Promise<void>
  load(url: string): void
  back(): void
  forward(): void
  reload(): void
  stop(): void
  /** Dropped when the view has left that origin. */
  post(text: string, origin: string): void
  onMessage(handler: (text: string, origin: string) => void): void
  onNavigate(handler: (state: WebViewState) => void): void
  /** Asked before every load, links too. A browser never asks. */
  onLoadRequest(allow: (url: string) => boolean): void
  /** A browser never tells. */
  onScroll(handler: (top: number) => void): void
  close(): void
}

export interface WebViews {
  /**
   * Fills the element with a new view. A page that is only looked at keeps nothing: it could fill the phone's disk, and
   * no payment would find room.
   */
  open(place: HTMLElement, keeps?: 'nothing'): WebView
}

/**
 * A sandboxed frame. Browsers let nobody look into a frame of another origin: its address, title and history stay
 * unknown, and it takes no script. Only a native web view has all of these.
 */
function openFrame(place: HTMLElement, keeps?: 'nothing'): WebView {
  const frame = document.createElement('iframe')
  frame.title = 'about:blank'
  frame.setAttribute('sandbox', keeps ? 'allow-scripts' : 'allow-scripts allow-same-origin allow-forms')
  frame.referrerPolicy = 'no-referrer'
  let url = 'about:blank'
  let tell: ((state: WebViewState) => void) | undefined
  let receive: ((text: string, origin: string) => void) | undefined
  let isLoading = false
  let hasGoneOn = false

  const report = (loading: boolean) => {
    isLoading = loading
    tell?.({ url: hasGoneOn ? '' : url, title: '', loading, canGoBack: false, canGoForward: false })
  }
  const load = (next: string) => {
    url = next
    hasGoneOn = false
    report(true)
    frame.title = url
    frame.src = url
  }
  const onMessage = ({ source, data, origin }: MessageEvent<unknown>) => {
    if (source === frame.contentWindow && typeof data === 'string') receive?.(data, origin)
  }
  frame.addEventListener('load', () => {
    if (!isLoading) {
      hasGoneOn = true // by itself, and only now does the frame tell
      frame.title = 'about:blank'
      report(true)
    }
    report(false)
  })
  addEventListener('message', onMessage)
  place.replaceChildren(frame)

  return {
    documentStart: async (script) => globalThis.__documentStart?.(script),
    load,
    back() {},
    forward() {},
    reload: () => load(url),
    stop() {
      frame.src = 'about:blank'
      report(false)
      isLoading = true // the blank page: it hasn't gone on by itself
    },
    post: (text, origin) => frame.contentWindow?.postMessage(text, origin),
    onMessage: (handler) => void (receive = handler),
    onNavigate: (handler) => void (tell = handler),
    onLoadRequest() {},
    onScroll() {},
    close() {
      removeEventListener('message', onMessage)
      frame.remove()
    },
  }
}

export const openWebView: WebViews['open'] = (...view) =>
  platform.webView ? platform.webView.open(...view) : openFrame(...view)
