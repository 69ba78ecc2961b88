import { useSyncExternalStore, type ReactNode } from 'react'
import { createPortal } from 'react-dom'
import { Layer, useTapBeside } from './navigation/Layer'
import { useBack, useIsOnTop } from './navigation/navigation'
import { Popup } from './Popup'
import { Spinner } from './Spinner'

export const ToastPosition = { TOP: 0, CENTER: 1, BOTTOM: 2 } as const
export type ToastPosition = (typeof ToastPosition)[keyof typeof ToastPosition]

interface Shown {
  message: { text: string; position: ToastPosition } | null
  messageVisible: boolean
  busy: { text: string } | null
  /** A turning circle, or one filled to this part of 1. */
  progress: 'turning' | number | null
  sheet: { content: ReactNode; height?: number } | null
  sheetOpen: boolean
  afterSheet?(): void
}

/** What lies over one page. It is no part of the page's state, which pages replace as a whole. */
export class OverlayState {
  shown: Shown = { message: null, messageVisible: false, busy: null, progress: null, sheet: null, sheetOpen: false }
  private listeners = new Set<() => void>()

  set(change: Partial<Shown>): void {
    this.shown = { ...this.shown, ...change }
    for (const listener of this.listeners) listener()
  }
  subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener)
    return () => void this.listeners.delete(listener)
  }
  snapshot = (): Shown => this.shown
}

const places = ['top', 'center', 'bottom']

export function PageOverlay({ of, onTouch }: { of: OverlayState; onTouch(): void }) {
  const { message, messageVisible, busy, progress, sheet, sheetOpen } = useSyncExternalStore(of.subscribe, of.snapshot)
  const isOnTop = useIsOnTop()
  useBack(busy !== null, onTouch) // the bar's button is out of reach, too: the way back would look like a cancellation
  const onTapToast = useTapBeside(busy !== null, onTouch)
  return (
    <>
      {busy && (
        <Layer className="toast-layer" role="status" aria-label={busy.text} onClick={onTapToast}>
          <div className="toast busy">
            <Spinner />
            {busy.text}
          </div>
        </Layer>
      )}
      {isOnTop &&
        messageVisible &&
        message &&
        // Screen readers listen to a place that was there before
        createPortal(
          <div className="toast-layer" onClick={onTouch}>
            <div className={`toast ${places[message.position]}`}>{message.text}</div>
          </div>,
          document.getElementById('messages')!,
        )}
      {progress !== null && (
        // Part of its page, whose Back button ends the work
        <div className="mask progress" role="status">
          {typeof progress === 'number' ? <progress value={progress} /> : <Spinner />}
          {typeof progress === 'number' && `${Math.round(progress * 100)}%`}
        </div>
      )}
      <Popup
        visible={sheetOpen}
        onCancel={() => of.set({ sheetOpen: false })}
        afterClose={() => {
          const { afterSheet } = of.shown
          of.set({ sheet: null, afterSheet: undefined })
          afterSheet?.()
        }}
        height={sheet?.height}
      >
        {sheet?.content}
      </Popup>
    </>
  )
}
