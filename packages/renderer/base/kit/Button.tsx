import type { ComponentProps, ReactNode } from 'react'
import { joinClasses } from './joinClasses.ts'
import { Spinner } from './Spinner.tsx'

/** The heights that buttons, inputs and selects share: 26, 32 and 40 px. */
export type ControlSize = 'sm' | 'md' | 'lg'

export interface ButtonProps extends ComponentProps<'button'> {
  /** "primary" is for the one next step on the screen. */
  variant?: 'primary' | 'secondary' | 'ghost' | 'outline' | 'danger' | 'danger-ghost'
  size?: ControlSize
  /** Shows a spinner in the icon's place and takes no clicks. */
  loading?: boolean
  icon?: ReactNode
  iconOnly?: boolean
}

export function Button({
  variant = 'secondary',
  size = 'md',
  loading = false,
  icon,
  iconOnly = false,
  className,
  children,
  disabled,
  ...rest
}: ButtonProps) {
  const classes = joinClasses(
    `ui-btn ui-btn--${variant} ui-btn--${size}`,
    iconOnly && 'ui-btn--icon',
    loading && 'ui-btn--loading',
    className,
  )
  return (
    <button type="button" className={classes} disabled={disabled || loading} {...rest}>
      {loading ? <Spinner size="sm" /> : icon}
      {!iconOnly && <span>{children}</span>}
    </button>
  )
}
