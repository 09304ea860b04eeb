import type { ReactNode } from 'react'
import type { Tone } from './Badge.tsx'
import { joinClasses } from './joinClasses.ts'

export type NoteTone = Tone | 'muted'

/** A secondary line, with its line breaks. Without a text it is not there. */
export function Note({ tone, icon, children }: { tone?: NoteTone; icon?: ReactNode; children?: ReactNode }) {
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
