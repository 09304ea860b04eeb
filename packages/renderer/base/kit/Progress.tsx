import type { ReactNode } from 'react'
import type { Tone } from './Badge.tsx'
import { clamp } from './clamp.ts'
import { joinClasses } from './joinClasses.ts'

interface ProgressProps {
  /** Without a value the bar sweeps and the ring is empty. */
  value?: number
  max?: number
  variant?: 'linear' | 'circular'
  /** The ring's diameter. */
  size?: number
  color?: Tone
  /** A thinner bar. */
  sm?: boolean
  /** Without a name it is an ornament of the words beside it. */
  ariaLabel?: string
  className?: string
  /** Stands in the middle of the ring. */
  children?: ReactNode
}

export function Progress({
  value,
  max = 100,
  variant = 'linear',
  size = 56,
  color = 'accent',
  sm,
  ariaLabel,
  className,
  children,
}: ProgressProps) {
  const fraction = value === undefined ? undefined : clamp(value / max || 0, 0, 1)
  const percent = fraction === undefined ? undefined : fraction * 100
  const isRing = variant === 'circular'
  return (
    <div
      className={joinClasses(
        `ui-progress ui-progress--${variant} ui-progress--${color}`,
        sm && 'ui-progress--sm',
        fraction === undefined && 'ui-progress--indeterminate',
        className,
      )}
      {...(ariaLabel && {
        role: 'progressbar',
        'aria-label': ariaLabel,
        'aria-valuemin': 0,
        'aria-valuemax': isRing ? max : 100,
        'aria-valuenow': isRing ? value : percent && Math.round(percent),
      })}
    >
      {isRing ? (
        <>
          <Ring size={size} fraction={fraction ?? 0} />
          <div className="ui-progress__content">{children}</div>
        </>
      ) : (
        <div className="ui-progress__bar" style={{ width: percent && `${percent}%` }} />
      )}
    </div>
  )
}

function Ring({ size, fraction }: { size: number; fraction: number }) {
  const strokeWidth = Math.max(4, Math.round(size / 12))
  const circle = { cx: size / 2, cy: size / 2, r: (size - strokeWidth) / 2, strokeWidth }
  const around = 2 * Math.PI * circle.r
  return (
    <svg width={size} height={size} aria-hidden="true">
      <circle {...circle} />
      <circle
        {...circle}
        className="ui-progress__arc"
        strokeDasharray={around}
        strokeDashoffset={around * (1 - fraction)}
      />
    </svg>
  )
}
