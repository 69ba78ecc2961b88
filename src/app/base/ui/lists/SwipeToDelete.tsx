import { SwipeAction } from 'antd-mobile'
import { useRef, type ComponentRef, type ReactNode } from 'react'

interface Props {
  text: string
  /** Where the button lies. */
  side?: 'left' | 'right'
  onDelete(): void
  children: ReactNode
}

/** A row that a swipe moves off its delete button. Keys and screen readers reach the button, too. */
export function SwipeToDelete({ text, side = 'left', onDelete, children }: Props) {
  const swipe = useRef<ComponentRef<typeof SwipeAction>>(null)
  const actions = { [`${side}Actions`]: [{ key: 'delete', text, color: 'danger', onClick: onDelete }] }
  return (
    <div onFocus={({ target }) => target.closest('.adm-swipe-action-actions') && swipe.current?.show(side)}>
      <SwipeAction ref={swipe} {...actions}>
        {children}
      </SwipeAction>
    </div>
  )
}
