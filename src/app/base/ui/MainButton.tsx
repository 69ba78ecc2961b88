import { Button } from 'antd-mobile'
import type { ReactNode } from 'react'
import { _t } from '@core/globals'

/** Names the first field that is empty. A wrong value says so in its own one. */
export function firstEmpty(...fields: readonly (readonly [label: string, value: string])[]): string | null {
  const [label] = fields.find(([, value]) => !value.trim()) ?? []
  return label === undefined ? null : _t('common.fillIn').replace('{}', () => label)
}

/** A page's main button. While it rests, the line above it says what it waits for. */
export function MainButton({
  isReady,
  missing,
  onPress,
  children,
}: {
  isReady: boolean
  /** Nothing where the page shows it already. */
  missing?: ReactNode
  onPress(): void
  children: ReactNode
}) {
  return (
    <>
      {!isReady && missing && <small role="status">{missing}</small>}
      <Button block color="primary" disabled={!isReady} onClick={onPress}>
        {children}
      </Button>
    </>
  )
}
