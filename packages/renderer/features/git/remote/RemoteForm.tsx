import './remote.css'
import type { ReactNode } from 'react'
import { Input } from '../../../base/kit/Input.tsx'

/** A small form under the remote's buttons. Enter in a field sends it. */
export function RemoteForm({ onSubmit, children }: { onSubmit(): void; children: ReactNode }) {
  return (
    <form
      className="remote-form ui-stack"
      onSubmit={(event) => {
        event.preventDefault()
        onSubmit()
      }}
    >
      {children}
    </form>
  )
}

interface RemoteFieldProps {
  /** Stands in the empty field. */
  name: string
  value: string
  type?: 'password'
  onChange(value: string): void
}

export function RemoteField({ name, onChange, ...rest }: RemoteFieldProps) {
  return (
    <Input
      size="sm"
      placeholder={name}
      ariaLabel={name}
      onChange={(event) => onChange(event.target.value)}
      {...rest}
    />
  )
}
