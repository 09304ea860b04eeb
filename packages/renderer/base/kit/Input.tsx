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
      // Browsers fill a saved password into any other field for one, whatever it is for.
      autoComplete={rest.type === 'password' ? 'new-password' : 'off'}
      spellCheck={false}
      {...rest}
    />
  )
}
