import type { ReactNode } from 'react'

interface ListSectionProps {
  title: string
  count: number
  /** For all rows at once. */
  action?: ReactNode
  hint?: string
  children: ReactNode
}

/** Rows under a heading with their count; without rows there is no heading either. */
export function ListSection({ title, count, action, hint, children }: ListSectionProps) {
  if (count === 0) return null
  return (
    <section aria-label={title}>
      <header className="ui-heading" title={hint}>
        <h3>{title}</h3>
        <span className="ui-note">{count}</span>
        <span className="ui-end">{action}</span>
      </header>
      {children}
    </section>
  )
}
