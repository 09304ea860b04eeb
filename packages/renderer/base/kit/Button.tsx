import type { ComponentProps, MouseEvent, ReactNode } from 'react'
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
  onClick,
  ...rest
}: ButtonProps) {
  const classes = joinClasses(
    `ui-btn ui-btn--${variant} ui-btn--${size}`,
    iconOnly && 'ui-btn--icon',
    loading && 'ui-btn--loading',
    className,
  )
  return (
    <button
      type="button"
      className={classes}
      // A disabled button would lose the focus.
      disabled={disabled && !loading}
      aria-disabled={loading || undefined}
      onClick={loading ? ignorePress : onClick}
      {...rest}
    >
      {loading ? <Spinner size="sm" /> : icon}
      {!iconOnly && <span>{children}</span>}
    </button>
  )
}

/** Nor does a busy button submit its form. */
const ignorePress = (event: MouseEvent) => event.preventDefault()
