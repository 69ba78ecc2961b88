import { Slider } from 'antd-mobile'
import type { ReactNode } from 'react'
import { _t } from '@core/globals'
import { Figures } from '../../ui/figures'
import { LAST_POSITION } from './feeScale'
import './payment.css'

const speeds = ['VerySlow', 'Slow', 'Normal', 'Fast', 'VeryFast'] as const

/** What a payment costs, over a slider of 81 positions. The name of each speed jumps to it. */
export function FeeSlider({
  title,
  fee,
  note,
  position,
  onChange,
}: {
  title: string
  fee: string
  note?: ReactNode
  position: number
  onChange(position: number): void
}) {
  const step = LAST_POSITION / (speeds.length - 1)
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
          max={LAST_POSITION}
          value={position}
          onChange={(value) => onChange(Array.isArray(value) ? value[0] : value)}
        />
      </div>
      <div className="pair speeds">
        {speeds.map((speed, i) => (
          <button
            key={speed}
            type="button"
            className={i === 0 || position > (i - 0.5) * step ? 'on' : undefined}
            onClick={() => onChange(i * step)}
          >
            {_t(`paymentETHPage.txSpeed${speed}`)}
          </button>
        ))}
      </div>
      {note && <small>{note}</small>}
    </div>
  )
}
