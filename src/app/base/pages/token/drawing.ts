import { Tools } from '@core/tools'

const KEY = 'PicturesBeingDrawn'

/** Those that were being drawn when the app ended without a word. */
let harmful: ReadonlySet<string> | undefined
const underWay = new Set<string>()

function keep(): void {
  try {
    localStorage.setItem(KEY, JSON.stringify([...harmful!, ...underWay]))
  } catch (error) {
    console.log('pictures are drawn unnoted: ', error)
  }
}

function open(): ReadonlySet<string> {
  // The user could leave the app, so no picture keeps the browser busy
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState !== 'hidden') return
    underWay.clear()
    keep()
  })
  return new Set(Tools.JSONParse<string[]>(localStorage.getItem(KEY)))
}

/**
 * Some frames after its load. Painting it stops the screen, but no script: only the next frame that changes something waits
 * until it is done.
 */
export function whenShown(image: HTMLElement, then: () => void, frames = 6): void {
  image.style.opacity = frames % 2 ? '0.99' : ''
  if (frames > 0) requestAnimationFrame(() => whenShown(image, then, frames - 1))
  else then()
}

/** Fills a canvas with an image as it is now, sharp enough for a list. */
export function drawStill(image: HTMLImageElement, canvas: HTMLCanvasElement): HTMLCanvasElement {
  const scale = 400 / Math.max(image.naturalWidth, image.naturalHeight)
  canvas.width = image.naturalWidth * scale
  canvas.height = image.naturalHeight * scale
  canvas.getContext('2d')!.drawImage(image, 0, 0, canvas.width, canvas.height)
  return canvas
}

/**
 * A drawing of two kilobytes can keep the browser busy for ever, and anybody can send an NFT that has one: no page that shows it
 * would ever open again. So call this before it is drawn, and what it returns afterwards. Null for one that did so before.
 */
export function beginDrawing(url: string): (() => void) | null {
  harmful ??= open()
  const id = Tools.toHash(url)
  if (harmful.has(id)) return null
  // What comes while the app is left waits with that, and phones end the app meanwhile
  if (document.visibilityState === 'visible') underWay.add(id)
  keep()
  return () => {
    if (underWay.delete(id)) keep()
  }
}
