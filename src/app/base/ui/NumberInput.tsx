import { Input, type InputProps, type InputRef } from 'antd-mobile'
import { useState, type ClipboardEvent, type Ref } from 'react'
import { _t, Alert } from '@core/globals'
import { numberIn, withoutZeros } from './amount'

/** The caret stays where a number is corrected, though the form rewrites its text. */
function keepCaret(typed: string): void {
  const field = document.activeElement
  if (!(field instanceof HTMLInputElement)) return
  const caret = field.selectionEnd ?? typed.length
  const before = numberIn(typed.slice(0, caret))
  queueMicrotask(() => {
    const { value } = field
    if (value === typed) return
    // A refused or dropped digit may have stood before it; the end of a long number may be gone
    const now = value.startsWith(before) ? before.length : Math.max(0, value.length - typed.length + caret)
    field.setSelectionRange(now, now)
  })
}

/** Who pastes "0.05 ETH" would see nothing happen. */
function tellRefused({ currentTarget: field, clipboardData }: ClipboardEvent<HTMLInputElement>): void {
  const { value, selectionStart, selectionEnd } = field
  const [before, after] = [value.slice(0, selectionStart ?? 0), value.slice(selectionEnd ?? 0)]
  const wanted = numberIn(before + clipboardData.getData('text') + after)
  setTimeout(() => {
    if (field.value === value && wanted !== value) Alert(_t('common.onlyNumber'))
  })
}

/** What a number's field needs to be rewritten while the user types. */
export function useNumberTyping(value: string, onType: ((text: string) => void) | undefined) {
  // A Japanese or Chinese keyboard doubles its digits where the field changes before it has finished them
  const [unfinished, setUnfinished] = useState<string | null>(null)
  const isSame = unfinished !== null && withoutZeros(numberIn(unfinished)) === withoutZeros(value)
  return {
    value: isSame ? unfinished : value,
    onChange(text: string): void {
      setUnfinished((before) => (before === null ? null : text))
      onType?.(text)
      keepCaret(text)
    },
    onPaste: tellRefused,
    onCompositionStart: () => setUnfinished(value),
    onCompositionEnd(): void {
      setUnfinished(null)
      keepCaret(unfinished ?? value)
    },
  }
}

export function NumberInput({ value, onChange, ...rest }: InputProps & { value: string; ref?: Ref<InputRef> }) {
  return <Input inputMode="decimal" autoComplete="off" {...rest} {...useNumberTyping(value, onChange)} />
}
