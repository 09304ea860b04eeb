import { Button, type ButtonProps } from './Button.tsx'

/** A quiet square button; its label is both the hover text and the name for screen readers. */
export function IconButton({ label, ...rest }: ButtonProps & { label: string }) {
  return <Button variant="ghost" iconOnly title={label} aria-label={label} {...rest} />
}
