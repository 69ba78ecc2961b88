import { useRef, type ReactNode } from 'react'
import './choices.css'

// The browser's own controls: keys, screen readers and forced colours work with them, which the kit's know nothing of

interface TickProps {
  isOn: boolean
  onChange(on: boolean): void
  children: ReactNode
}

export function CheckBox({ isOn, onChange, children }: TickProps) {
  return (
    <label className="tick">
      <input type="checkbox" checked={isOn} onChange={({ target }) => onChange(target.checked)} />
      {children}
    </label>
  )
}

/** One of several; the arrow keys lead from one to the next of the same group. */
export function Radio({ group, isOn, onChange, children }: TickProps & { group: string }) {
  return (
    <label className="tick">
      <input type="radio" name={group} checked={isOn} onChange={({ target }) => onChange(target.checked)} />
      {children}
    </label>
  )
}

interface SliderProps {
  label: string
  /** What the position stands for, as screen readers say it. */
  text: string
  min?: number
  max: number
  step?: number
  value: number
  onChange(value: number): void
}

export function Slider({ label, text, min = 0, onChange, ...rest }: SliderProps) {
  const before = useRef(rest.value)
  return (
    <input
      {...rest}
      onPointerDown={() => (before.current = rest.value)}
      onPointerCancel={() => rest.value !== before.current && onChange(before.current)} // the finger only scrolls the page
      type="range"
      className="slider"
      aria-label={label}
      aria-valuetext={text}
      min={min}
      onChange={({ target }) => onChange(target.valueAsNumber)}
    />
  )
}
