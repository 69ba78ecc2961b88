import { Slider } from 'antd-mobile'
import type { ReactNode } from 'react'
import { _t } from '@core/globals'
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
  return (
    <PlainFeeSlider {...props} steps={LAST_POSITION}>
      <div className="pair speeds">
        {speeds.map((speed, i) => (
          <button
            key={speed}
            type="button"
            className={i === 0 || props.position > (i - 0.5) * step ? 'on' : undefined}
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
      <div aria-label={title}>
        <Slider
          min={0}
          max={steps}
          value={position}
          onChange={(value) => onChange(Array.isArray(value) ? value[0] : value)}
        />
      </div>
      {children ?? (
        <div className="pair">
          <small>{_t('paymentETHPage.txSpeedVerySlow')}</small>
          <small>{_t('paymentETHPage.txSpeedFast')}</small>
        </div>
      )}
      {note && <small>{note}</small>}
    </div>
  )
}
