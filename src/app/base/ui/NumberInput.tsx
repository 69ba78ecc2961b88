import { Input, type InputProps, type InputRef } from 'antd-mobile'
import { useState, type Ref } from 'react'
import { numberIn } from '../pages/payment/amount'

/** Whoever corrects a number in its middle goes on there, though the form has put its text right. */
function keepCaret(typed: string): void {
  const field = document.activeElement
  if (!(field instanceof HTMLInputElement)) return
  const behind = typed.length - (field.selectionEnd ?? typed.length)
  queueMicrotask(() => {
    if (field.value === typed) return
    const caret = Math.max(0, field.value.length - behind)
    field.setSelectionRange(caret, caret)
  })
}

/** What a number's field needs to be put right while somebody types. */
export function useNumberTyping(value: string, onType: ((text: string) => void) | undefined) {
  // A Japanese or Chinese keyboard doubles its digits where the field changes before it has finished them
  const [unfinished, setUnfinished] = useState<string | null>(null)
  return {
    value: unfinished !== null && numberIn(unfinished) === value ? unfinished : value,
    onChange(text: string): void {
      setUnfinished((before) => (before === null ? null : text))
      onType?.(text)
      keepCaret(text)
    },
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
