/*
 * Puts a label before a stack of whatever controls and notes it is given.
 */
import type { ReactNode } from 'react'

export function ScheduleFormRow({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="task-editor__row">
      <span>{label}</span>
      <div className="ui-stack">{children}</div>
    </div>
  )
}
