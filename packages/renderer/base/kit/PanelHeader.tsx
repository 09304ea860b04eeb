import type { ReactNode } from 'react'
import { IconButton } from './IconButton.tsx'

export interface PanelAction {
  icon: ReactNode
  tooltip: string
  onClick(): void
  disabled?: boolean
}

export function PanelHeader({ title, actions = [] }: { title: ReactNode; actions?: readonly PanelAction[] }) {
  return (
    <header className="ui-panel-header">
      <h2 className="ui-panel-header__title">{title}</h2>
      {actions.map(({ tooltip, ...action }) => (
        <IconButton key={tooltip} size="sm" label={tooltip} {...action} />
      ))}
    </header>
  )
}
