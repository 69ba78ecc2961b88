import { SwipeAction } from 'antd-mobile'
import { useRef, type ComponentRef, type ReactNode } from 'react'

/** A row that a swipe to the right moves off its delete button. Keys and screen readers reach the button, too. */
export function SwipeToDelete({ text, onDelete, children }: { text: string; onDelete(): void; children: ReactNode }) {
  const swipe = useRef<ComponentRef<typeof SwipeAction>>(null)
  return (
    <div onFocus={({ target }) => target.closest('.adm-swipe-action-actions') && swipe.current?.show('left')}>
      <SwipeAction ref={swipe} leftActions={[{ key: 'delete', text, color: 'danger', onClick: onDelete }]}>
        {children}
      </SwipeAction>
    </div>
  )
}
