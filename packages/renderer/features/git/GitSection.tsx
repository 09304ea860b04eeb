import type { ReactNode } from 'react'
import { joinClasses } from '../../base/kit/joinClasses.ts'

interface GitSectionProps {
  icon: ReactNode
  title: string
  count?: string
  className?: string
  children: ReactNode
}

export function GitSection({ icon, title, count, className, children }: GitSectionProps) {
  return (
    <section className={joinClasses('git-section ui-stack', className)} aria-label={title}>
      <header className="ui-heading">
        {icon}
        <h3>{title}</h3>
        <span className="ui-note">{count}</span>
      </header>
      {children}
    </section>
  )
}
