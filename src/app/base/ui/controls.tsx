import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'

/** A button of a bar, with its name for screen readers. */
export function IconButton({
  icon: Icon,
  label,
  onPress,
  disabled,
}: {
  icon: LucideIcon
  label: string
  onPress(): void
  disabled?: boolean
}) {
  return (
    <button type="button" className="icon-button" aria-label={label} disabled={disabled} onClick={onPress}>
      <Icon />
    </button>
  )
}

/** What a page or list says when it has nothing to show: what is so, what to do, at most one button. */
export function EmptyView({
  icon: Icon,
  title,
  text,
  children,
}: {
  icon: LucideIcon
  title: string
  text?: string
  children?: ReactNode
}) {
  return (
    <div className="empty">
      <span className="tile big">
        <Icon />
      </span>
      <b>{title}</b>
      {text && <p>{text}</p>}
      {children}
    </div>
  )
}
