import type { ComponentProps } from 'react'
import { joinClasses } from './joinClasses.ts'

/** A section's own action: a word in the accent colour. */
export function LinkButton({ className, ...rest }: ComponentProps<'button'>) {
  return <button type="button" className={joinClasses('ui-link-button', className)} {...rest} />
}
