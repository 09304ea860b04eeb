import type { ComponentProps } from 'react'
import { joinClasses } from './joinClasses.ts'

interface CardProps extends ComponentProps<'div'> {
  padded?: boolean
  hover?: boolean
}

/** A bordered surface for the ground or a dialog; inside a panel, use a tinted block. */
export function Card({ padded, hover, className, ...rest }: CardProps) {
  const classes = joinClasses('ui-card', padded && 'ui-card--padded', hover && 'ui-card--hover', className)
  return <div className={classes} {...rest} />
}
