import type { ReactNode } from 'react'

/** A quiet notice inside a panel. */
export function PanelNote({ children }: { children: ReactNode }) {
  return <div className="ui-panel-note">{children}</div>
}
