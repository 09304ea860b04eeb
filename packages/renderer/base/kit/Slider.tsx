import './Slider.css'
import type { CSSProperties } from 'react'

interface SliderProps {
  value: number
  min: number
  max: number
  step?: number
  onChange(value: number): void
}

/** Stands inside its label. */
export function Slider({ onChange, ...range }: SliderProps) {
  const filled = (range.value - range.min) / (range.max - range.min)
  return (
    <input
      type="range"
      className="ui-slider"
      style={{ '--value': `${100 * filled}%` } as CSSProperties}
      onChange={(event) => onChange(event.target.valueAsNumber)}
      {...range}
    />
  )
}
