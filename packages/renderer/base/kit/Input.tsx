import type { ComponentProps } from 'react'
import type { ControlSize } from './Button.tsx'
import { joinClasses } from './joinClasses.ts'

interface InputProps extends Omit<ComponentProps<'input'>, 'size'> {
  size?: ControlSize
  error?: boolean
  ariaLabel?: string
}

export function Input({ size = 'md', error = false, ariaLabel, className, ...rest }: InputProps) {
  return (
    <input
      className={joinClasses(`ui-input ui-input--${size}`, error && 'ui-input--error', className)}
      aria-label={ariaLabel}
      aria-invalid={error || undefined}
      autoComplete="off"
      spellCheck={false}
      {...rest}
    />
  )
}
