/*
 * Shows columns of radio choices in a sheet with a cancel and a confirm button. A column reports
 * each pick to its owner at once, and the owner passes the value back in. Confirming hands over no
 * values, so onConfirm has to use what the picks left with the owner; cancelling dismisses the
 * sheet without undoing them.
 */
import { Button } from 'antd-mobile'
import { useId, useLayoutEffect, useRef, type ReactNode } from 'react'
import { _t } from '@core/globals'
import { usePage } from './BasePage'
import { Radio } from './choices'
import { Sheet } from './sheets'

/** A page's sheet with wheels. What they show counts once it is confirmed. */
export function WheelSheet({ title, onConfirm, children }: { title: string; onConfirm?(): void; children: ReactNode }) {
  const page = usePage()
  const confirm = () => {
    onConfirm?.()
    page.dismissPrompt()
  }
  return (
    <Sheet title={title}>
      <div className="wheels">{children}</div>
      <div className="foot">
        <Button onClick={() => page.dismissPrompt()}>{_t('createOBWalletPage.cancel')}</Button>
        <Button color="primary" onClick={confirm}>
          {_t('createOBWalletPage.confirm')}
        </Button>
      </div>
    </Sheet>
  )
}

interface Props<T> {
  label: string
  options: readonly T[]
  value: T
  /**
   * NoInfer lets options and value alone settle T, so a handler cannot widen it.
   */
  onChange(value: NoInfer<T>): void
}

/** A column of choices that opens at the chosen one. */
export function Wheel<T extends string | number>({ label, options, value, onChange }: Props<T>) {
  const group = useId()
  const column = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const { current } = column
    const row = current?.querySelector<HTMLElement>('label:has(:checked)')
    // Centres the chosen row: at offset 400 and 40 high in a column of 200, it scrolls to 400 - 80
    // = 320. A negative result near the top ends up as 0. The effect runs on mount only, so later
    // picks do not move the column.
    if (current && row) current.scrollTop = row.offsetTop - (current.clientHeight - row.offsetHeight) / 2
  }, [])
  return (
    <div role="radiogroup" aria-labelledby={group}>
      <small id={group}>{label}</small>
      <div ref={column} className="wheel">
        {options.map((option) => (
          <Radio key={option} group={group} isOn={option === value} onChange={() => onChange(option)}>
            {option}
          </Radio>
        ))}
      </div>
    </div>
  )
}
