import type { ComponentProps, ReactNode } from 'react'
import { joinClasses } from './joinClasses.ts'

interface RowProps extends ComponentProps<'button'> {
  icon?: ReactNode
  /** Stands at the right end and keeps its room; the name is cut first. */
  trailing?: ReactNode
}

/** One line of a list or a menu. */
export function Row({ icon, trailing, className, children, ...rest }: RowProps) {
  return (
    <button type="button" className={joinClasses('row', className)} {...rest}>
      {icon}
      <span className="row__name">{children}</span>
      {trailing}
    </button>
  )
}
