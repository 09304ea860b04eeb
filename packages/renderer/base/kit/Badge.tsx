import type { ReactNode } from 'react'
import { joinClasses } from './joinClasses.ts'

export type Tone = 'accent' | 'success' | 'warning' | 'error'

interface BadgeProps {
  tone?: Tone | 'neutral'
  dot?: boolean
  pulse?: boolean
  children: ReactNode
}

export function Badge({ tone = 'neutral', dot, pulse, children }: BadgeProps) {
  return (
    <span className={joinClasses(`ui-badge ui-badge--${tone}`, pulse && 'ui-badge--pulse')}>
      {dot && <span className="ui-badge__dot" />}
      {children}
    </span>
  )
}
