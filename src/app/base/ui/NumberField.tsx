import { useState, type ComponentProps } from 'react'
import { amountText } from './amount'
import { TextInputA } from './controls'
import { useNumberTyping } from './NumberInput'

type Props = Omit<ComponentProps<typeof TextInputA>, 'multiline'> & {
  /** How many digits may follow the point. With none, `onChangeText` gets digits only. */
  decimals: number
}

/** A card with a field for a number, however the phone's keyboard writes it. */
export function NumberField({ decimals, value, onChangeText, wrong, ...rest }: Props) {
  const [last, setLast] = useState<{ text: string; refusal?: string }>({ text: value })
  const numberOf = (text: string) => (decimals > 0 ? text : text.replace('.', ''))
  const { text: shown, refusal } = numberOf(last.text) === value ? last : { text: value }
  const onType = (typed: string) => {
    let reason: string | undefined
    const text = amountText(shown, typed, decimals, (told) => (reason = told))
    setLast({ text, refusal: reason })
    if (numberOf(text) !== value) onChangeText(numberOf(text))
  }
  const { onChange, ...typing } = useNumberTyping(shown, onType)
  return (
    <TextInputA
      inputMode={decimals > 0 ? 'decimal' : 'numeric'}
      autoComplete="off"
      {...rest}
      {...typing}
      onChangeText={onChange}
      wrong={refusal ?? wrong}
    />
  )
}
