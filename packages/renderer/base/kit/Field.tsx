import type { ReactNode } from 'react'

interface FieldProps {
  label?: ReactNode
  /** Turns red under an input that shows an error. */
  hint?: ReactNode
  htmlFor?: string
  children: ReactNode
}

export function Field({ label, hint, htmlFor, children }: FieldProps) {
  return (
    <div className="ui-field">
      {label && (
        <label className="ui-field__label" htmlFor={htmlFor}>
          {label}
        </label>
      )}
      {children}
      {hint && <div className="ui-field__hint">{hint}</div>}
    </div>
  )
}
