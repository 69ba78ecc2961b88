import type { InputProps } from 'antd-mobile'
import { useId, type CSSProperties, type ReactNode } from 'react'
import { fieldState } from '../../ui/controls'
import { NumberInput } from '../../ui/NumberInput'
import './payment.css'

interface Props extends InputProps {
  value: string
  placeholder: string
  isWrong: boolean
  /** Stands beside the amount. */
  coin: ReactNode
  /** Stands below it. */
  balance: ReactNode
}

/** The card of a form in which its amount is typed. A long one shrinks to its line. */
export function AmountCard({ isWrong, coin, balance, ...field }: Props) {
  const shown = (field.value || field.placeholder).replace(/\p{Script=Han}/gu, '00') // as wide as two digits
  const id = useId()
  const width = { '--chars': Math.max(shown.length, 3) } as CSSProperties
  return (
    <div className={isWrong ? 'card sum wrong' : 'card sum'}>
      <div className="pair">
        <span className="fit hero" style={width}>
          <NumberInput {...field} ref={fieldState(isWrong, id)} />
        </span>
        {coin}
      </div>
      <div className="balance" id={id}>
        {balance}
      </div>
    </div>
  )
}
