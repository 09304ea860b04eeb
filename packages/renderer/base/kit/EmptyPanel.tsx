import type { ReactNode } from 'react'
import { joinClasses } from './joinClasses.ts'

interface EmptyPanelProps {
  icon?: ReactNode
  title?: ReactNode
  desc?: ReactNode
  action?: ReactNode
  className?: string
}

/** Stands in a panel that has nothing to show: says what it is for and offers the first step. */
export function EmptyPanel({ icon, title, desc, action, className }: EmptyPanelProps) {
  return (
    <div className={joinClasses('ui-empty-panel', className)}>
      {icon}
      {title && <div className="ui-empty-panel__title">{title}</div>}
      {desc && <div className="ui-empty-panel__desc">{desc}</div>}
      {action}
    </div>
  )
}
