import { ChevronRight, type LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'

// The controls that need nothing of the kit. The first screen takes them from here, every other from `controls`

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

/** A row of a menu, in a card or a sheet: its value stands at the end. */
export function ListCell({
  icon: Icon,
  title,
  subTitle,
  onPress,
  showArrow = true,
  disabled,
}: {
  icon?: LucideIcon
  title: string
  subTitle?: ReactNode
  onPress(): void
  showArrow?: boolean
  disabled?: boolean
}) {
  return (
    <button type="button" className={Icon ? 'row setting' : 'row plain'} disabled={disabled} onClick={onPress}>
      {Icon && (
        <span className="tile">
          <Icon />
        </span>
      )}
      <span className="grow">{title}</span>
      {subTitle && <small>{subTitle}</small>}
      {showArrow && <ChevronRight />}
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
