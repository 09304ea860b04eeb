import { joinClasses } from './joinClasses.ts'

interface SpinnerProps {
  size?: 'sm' | 'md'
  className?: string
  /** Makes screen readers announce the wait. */
  ariaLabel?: string
}

export function Spinner({ size = 'md', className, ariaLabel }: SpinnerProps) {
  const announced = ariaLabel && { role: 'status', 'aria-label': ariaLabel }
  return <span className={joinClasses(`ui-spinner ui-spinner--${size}`, className)} {...announced} />
}
