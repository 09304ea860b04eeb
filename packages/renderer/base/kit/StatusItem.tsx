import './StatusItem.css'
import type { MouseEvent, ReactNode } from 'react'
import { joinClasses } from './joinClasses.ts'

interface StatusItemProps {
  icon?: ReactNode
  title?: string
  tone?: 'text' | 'accent' | 'success' | 'warning' | 'danger'
  /** A name, which is cut first when the window is narrow. */
  isName?: boolean
  /** Makes it a button. */
  onClick?(click: MouseEvent): void
  children?: ReactNode
}

/** One item of the status bar. */
export function StatusItem({ icon, title, tone, isName, onClick, children }: StatusItemProps) {
  const Tag = onClick ? 'button' : 'span'
  return (
    <Tag
      className={joinClasses('status-bar__item', isName && 'is-name')}
      style={tone && { color: `var(--${tone})` }}
      title={title}
      onClick={onClick}
    >
      {icon}
      {children && <span>{children}</span>}
    </Tag>
  )
}
