import type { ReactNode } from 'react'
import { joinClasses } from './joinClasses.ts'

interface TooltipProps {
  tip?: string
  className?: string
  children: ReactNode
}

/** One line above its children, on hover and on keyboard focus. */
export function Tooltip({ tip, className, children }: TooltipProps) {
  if (!tip) return children
  return (
    <span className={joinClasses('ui-tooltip', className)} data-tip={tip}>
      {children}
    </span>
  )
}
