import { useState, type ComponentProps } from 'react'
import { amountText, whyUnclear } from './amount'
import { TextInputA } from './controls'
import { useNumberTyping } from './NumberInput'

type Props = Omit<ComponentProps<typeof TextInputA>, 'multiline'> & {
  /** How many digits may follow the point. With none, `onChangeText` gets digits only. */
  decimals: number
}

/** A card with a field for a number, however the phone's keyboard writes it. */
export function NumberField({ decimals, value, onChangeText, wrong, ...rest }: Props) {
  const [last, setLast] = useState(value)
  const numberOf = (text: string) => (whyUnclear(text) ? '' : decimals > 0 ? text : text.replace('.', ''))
  const shown = numberOf(last) === value ? last : value
  const onType = (typed: string) => {
    const text = amountText(shown, typed, decimals)
    setLast(text)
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
      wrong={whyUnclear(shown) ?? wrong}
    />
  )
}
