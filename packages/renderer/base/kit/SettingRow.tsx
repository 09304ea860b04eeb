/** What a page of the Settings dialog is made of. */
import './SettingRow.css'
import type { ReactNode } from 'react'

interface SettingRowProps {
  label: ReactNode
  desc?: ReactNode
  /** The control, or several side by side. */
  children: ReactNode
}

export function SettingRow({ label, desc, children }: SettingRowProps) {
  return (
    <div className="setting-row">
      <div className="setting-row__label">
        {label}
        {desc && <small>{desc}</small>}
      </div>
      <div className="setting-row__control">{children}</div>
    </div>
  )
}

export function SettingsSectionTitle({ children }: { children: ReactNode }) {
  return <h2 className="settings__title">{children}</h2>
}
