import { Button } from 'antd-mobile'
import type { ReactNode } from 'react'
import { _t } from '@core/globals'

/** A page's main button. While it rests, the line above it says what it waits for. */
export function MainButton({
  isReady,
  missing = _t('common.fillIn'),
  onPress,
  children,
}: {
  isReady: boolean
  /** Null where the page shows it already. */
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
