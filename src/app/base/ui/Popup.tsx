import { useEffect, useRef, useState, type ReactNode } from 'react'
import { Layer, useTapBeside } from './navigation/Layer'
import { useBack } from './navigation/navigation'

interface Props {
  visible: boolean
  /** A sheet at the foot, or a drawer from the left. */
  position?: 'bottom' | 'left'
  height?: number
  /** Covers only the element that it stands in. */
  inPlace?: boolean
  /** The user turns away: by a tap beside it, or by the phone's way back. */
  onCancel(): void
  /** Once it has slid away. */
  afterClose?(): void
  children: ReactNode
}

const SLIDE = 260 // ms, as in look/sheets.css

/** Slides in over what is below it. The first screen needs it, so it does without the kit's animation library. */
export function Popup({ visible, position = 'bottom', height, inPlace, onCancel, afterClose, children }: Props) {
  const [present, setPresent] = useState(visible)
  if (visible && !present) setPresent(true)
  const latest = useRef(afterClose)
  useEffect(() => void (latest.current = afterClose))
  useEffect(() => {
    if (visible || !present) return
    const timer = setTimeout(() => {
      setPresent(false)
      latest.current?.()
    }, SLIDE)
    return () => clearTimeout(timer)
  }, [visible, present])
  useBack(visible, onCancel)
  const onTapBeside = useTapBeside(visible, onCancel)
  if (!present) return null
  const className = visible ? `popup ${position}` : `popup ${position} leaving`
  const content = (
    <>
      <div className="mask" onClick={onTapBeside} />
      <div className="popup-body" style={{ height }}>
        {children}
      </div>
    </>
  )
  if (inPlace) return <div className={className}>{content}</div>
  return (
    <Layer isOpen={visible} className={className}>
      {content}
    </Layer>
  )
}
