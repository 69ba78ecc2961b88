interface Layer {
  readonly box: HTMLElement
  readonly isQuestion: boolean
  /** What had the focus before. */
  opener: Element | null
}

/** What lies over the pages, the one on top last: it alone can be reached, by finger, key or screen reader. */
const layers: Layer[] = []

/** A field of a new layer may take the focus before the layer is open. Weak, since a field may hold a password. */
let lastFocused: WeakRef<Element> | undefined
globalThis.addEventListener?.('focusout', ({ target }) => {
  if (target instanceof Element) lastFocused = new WeakRef(target)
})

function shutOffAllBelow() {
  const root = document.getElementById('root')
  if (root) root.inert = layers.length > 0
  for (const [i, { box }] of layers.entries()) box.inert = i < layers.length - 1
}

/** Not every phone tells that a tap is the second of two. */
const DOUBLE_TAP = { ms: 300, px: 30 }
/** Not the event itself: it would keep a field that holds a password. */
let lastTouch = { time: -Infinity, x: 0, y: 0 }
let isSecondTouch = false
function noteTouch({ pointerType, timeStamp: time, clientX: x, clientY: y }: PointerEvent) {
  const isNear = Math.hypot(x - lastTouch.x, y - lastTouch.y) < DOUBLE_TAP.px
  isSecondTouch = pointerType === 'touch' && isNear && time - lastTouch.time < DOUBLE_TAP.ms
  lastTouch = { time, x, y }
}
globalThis.addEventListener?.('pointerdown', noteTouch, { capture: true, passive: true })

let pressedIn: WeakRef<Element> | undefined
/** A screen reader may press what has been shut off meanwhile, and the second of two quick taps what the first has opened. */
function stopLatePress(event: MouseEvent) {
  const { target, detail: taps } = event
  if (!(target instanceof Element)) return
  const place = target.closest('[id^=page-]') ?? layers.find(({ box }) => box.contains(target))?.box
  const isSecond = taps > 1 || (taps === 1 && isSecondTouch)
  if (target.closest('[inert]') || (isSecond && place !== pressedIn?.deref())) event.stopImmediatePropagation()
  else pressedIn = place && new WeakRef(place)
}
globalThis.addEventListener?.('click', stopLatePress, { capture: true })

/** Gives the focus to the first of these that can take it. */
export function focusFirst(...places: (Element | null | undefined)[]): void {
  for (const place of places) {
    if (!(place instanceof HTMLElement) || place === document.body) continue
    place.focus({ preventScroll: true })
    if (place === document.activeElement) return
  }
}

/** The control that was used last, whatever lies over it. */
export const focusedInPage = (): Element | null => (layers[0] ? layers[0].opener : document.activeElement)

/** Goes on in the page in front, if there is nothing over it: in what it asks for itself, such as its PIN, or at the control. */
export function focusPage(control?: Element | null): void {
  const page = document.querySelector<HTMLElement>('[id^=page-]:not([inert])')
  // Without `innerText`, which would have the browser lay out the page for it
  const title = Array.from(page?.querySelectorAll('h1') ?? []).find((heading) => !heading.closest('[hidden]'))
  page?.setAttribute('aria-label', Array.from(title?.childNodes ?? [], ({ textContent }) => textContent).join(' '))
  if (layers[0]) layers[0].opener = control ?? page
  else focusFirst(page?.querySelector('[role=dialog]'), control, page)
}

/**
 * Shuts off all below the box and moves the focus into it. The returned function closes it, and gives the focus back.
 * A question stays above whatever its page shows meanwhile.
 */
export function openLayer(box: HTMLElement, isQuestion = false): () => void {
  const { activeElement } = document
  const opener = box.contains(activeElement) ? lastFocused?.deref() : activeElement
  const layer: Layer = { box, isQuestion, opener: opener ?? null }
  const above = isQuestion ? -1 : layers.findIndex((other) => other.isQuestion)
  layers.splice(above < 0 ? layers.length : above, 0, layer)
  shutOffAllBelow()

  const enter = () => {
    const dialog = box.querySelector<HTMLElement>('[role=dialog]')
    if (dialog) lateContent.disconnect()
    if (layers.at(-1) !== layer || (dialog ?? box).contains(document.activeElement)) return
    if (dialog) dialog.tabIndex = -1
    focusFirst(dialog, box)
  }
  const lateContent = new MutationObserver(enter)
  lateContent.observe(box, { childList: true, subtree: true })
  enter()

  return () => {
    const i = layers.indexOf(layer)
    if (i < 0) return
    lateContent.disconnect()
    layers.splice(i, 1)
    shutOffAllBelow()
    box.inert = true // until it has slid away
    const next = layers[i]
    if (next && box.contains(next.opener)) next.opener = layer.opener
    if (next) return
    if (layers.length > 0) focusFirst(layer.opener, layers.at(-1)?.box)
    else focusPage(layer.opener)
  }
}
