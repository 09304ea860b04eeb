import type { ReactNode } from 'react'
import { joinClasses } from './joinClasses.ts'

export type Tone = 'accent' | 'success' | 'warning' | 'error' | 'muted'

/** A secondary line, with its line breaks. Without a text it is not there. */
export function Note({ tone, icon, children }: { tone?: Tone; icon?: ReactNode; children?: ReactNode }) {
  if (!children) return null
  return (
    <p
      className={joinClasses('ui-note ui-note--lines', tone && `ui-tone--${tone}`)}
      role={tone === 'error' ? 'alert' : undefined}
    >
      {icon}
      <span>{children}</span>
    </p>
  )
}
