import type { ReactNode } from 'react'
import { _t } from '@core/globals'
import { Slider } from '../../ui/choices'
import { Figures } from '../../ui/figures'
import { LAST_POSITION } from './feeScale'
import './payment.css'

const speeds = ['VerySlow', 'Slow', 'Normal', 'Fast', 'VeryFast'] as const

interface Props {
  title: string
  fee: string
  note?: ReactNode
  position: number
  onChange(position: number): void
}

/** What a payment costs, over a slider of 81 positions. The name of each speed jumps to it. */
export function FeeSlider(props: Props) {
  const step = LAST_POSITION / (speeds.length - 1)
  const chosen = Math.round(props.position / step)
  return (
    <PlainFeeSlider {...props} steps={LAST_POSITION}>
      <div className="pair speeds">
        {speeds.map((speed, i) => (
          <button
            key={speed}
            type="button"
            className={i <= chosen ? 'on' : undefined}
            aria-pressed={i === chosen}
            onClick={() => props.onChange(i * step)}
          >
            {_t(`paymentETHPage.txSpeed${speed}`)}
          </button>
        ))}
      </div>
    </PlainFeeSlider>
  )
}

/** Only its two ends have names, unless it is given others. */
export function PlainFeeSlider(props: Props & { steps: number; children?: ReactNode }) {
  const { title, fee, note, position, onChange, steps, children } = props
  return (
    <div className="card fee">
      <div className="pair">
        <span>{title}</span>
        <span>
          <Figures text={fee} />
        </span>
      </div>
      <Slider label={title} text={fee} max={steps} value={position} onChange={onChange} />
      {children ?? (
        <div className="pair">
          <small>{_t('paymentETHPage.txSpeedSlow')}</small>
          <small>{_t('paymentETHPage.txSpeedFast')}</small>
        </div>
      )}
      {note && <small>{note}</small>}
    </div>
  )
}
