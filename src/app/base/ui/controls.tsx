import { Input, Switch, TextArea, type InputProps } from 'antd-mobile'
import { TriangleAlert, WifiOff, type LucideIcon } from 'lucide-react'
import { useId, type KeyboardEvent, type ReactNode } from 'react'
import { _t } from '@core/globals'
import { EmptyView } from './plainControls'

export * from './plainControls'

/** Instead of a list that could not be asked for: it may well have something. */
export const NotLoadedView = ({ title, children }: { title: string; children?: ReactNode }) => (
  <EmptyView icon={WifiOff} title={title} text={_t('coinPage.notLoadedMsg')}>
    {children}
  </EmptyView>
)

/** The kit's switch, which the keyboard can work too. */
export function Toggle({
  label,
  isOn,
  disabled,
  onSwitch,
}: {
  label: string
  isOn: boolean
  disabled?: boolean
  onSwitch(on: boolean): void
}) {
  const onKeyDown = (event: KeyboardEvent) => {
    if (![' ', 'Enter'].includes(event.key)) return
    event.preventDefault() // a blank would scroll the page
    if (!disabled && !event.repeat) onSwitch(!isOn)
  }
  return (
    // Its row may react, too
    <span onKeyDown={onKeyDown} onClick={(event) => event.stopPropagation()}>
      <Switch checked={isOn} disabled={disabled} onChange={onSwitch} aria-label={label} tabIndex={0} />
    </span>
  )
}

export function SwitcherListCell({
  icon: Icon,
  title,
  note,
  isToggleOn,
  onSwitch,
  inMenu,
}: {
  icon: LucideIcon
  title: string
  note?: string | false
  isToggleOn: boolean
  onSwitch(on: boolean): void
  /** There the switch alone reacts, elsewhere the whole row. */
  inMenu?: boolean
}) {
  return (
    <div className="row setting" onClick={inMenu ? undefined : () => onSwitch(!isToggleOn)}>
      <span className="tile">
        <Icon />
      </span>
      <span className="grow">
        {title}
        {note && <small>{note}</small>}
      </span>
      <Toggle label={title} isOn={isToggleOn} onSwitch={onSwitch} />
    </div>
  )
}

type TextInputProps = Omit<InputProps, 'onChange' | 'value'> & {
  label: string
  value: string
  onChangeText(text: string): void
  /** Why the value can't stay; frames the card in red. */
  wrong?: string | false | null
  /** Grows with its text. For addresses and codes: the keyboard leaves it as it is typed. */
  multiline?: boolean
  /** Stands beside the field: a button, a unit. */
  end?: ReactNode
}

/** Tells the element of a kit's field what the kit keeps from it: that it is wrong, and which note says why. */
export const fieldState =
  (isWrong: boolean, noteId: string, more: Record<string, string> = {}) =>
  (field: { nativeElement: Element | null } | null): void => {
    const attributes = { ...more, 'aria-invalid': String(isWrong), 'aria-describedby': noteId }
    for (const [name, value] of Object.entries(attributes)) field?.nativeElement?.setAttribute(name, value)
  }
const asTyped = { spellcheck: 'false', autocapitalize: 'none', autocorrect: 'off', autocomplete: 'off' }

/** A card with one text field. */
export function TextInputA({ label, value, onChangeText, wrong, multiline, end, ...rest }: TextInputProps) {
  const id = useId()
  const noteId = useId()
  return (
    <div className={wrong ? 'card field wrong' : 'card field'}>
      <small>
        <label htmlFor={id}>{label}</label>
      </small>
      <div className="pair">
        {multiline ? (
          <TextArea
            id={id}
            value={value}
            onChange={onChangeText}
            autoSize
            rows={1}
            placeholder={rest.placeholder}
            maxLength={rest.maxLength}
            ref={fieldState(!!wrong, noteId, asTyped)}
          />
        ) : (
          <Input
            {...rest}
            data-placeholder={rest.placeholder}
            id={id}
            value={value}
            onChange={onChangeText}
            ref={fieldState(!!wrong, noteId)}
          />
        )}
        {end}
      </div>
      {wrong && (
        <span role="alert" id={noteId}>
          <TriangleAlert />
          {wrong}
        </span>
      )}
    </div>
  )
}
