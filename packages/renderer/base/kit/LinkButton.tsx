import type { ComponentProps } from 'react'
import { joinClasses } from './joinClasses.ts'

/** A section's own action: a word in the accent colour. A quiet one, which every row repeats, is plain until hovered. */
export function LinkButton({
  isQuiet,
  className,
  ...rest
}: ComponentProps<'button'> & { isQuiet?: boolean }) {
  return (
    <button
      type="button"
      className={joinClasses('ui-link-button', isQuiet && 'is-quiet', className)}
      {...rest}
    />
  )
}
