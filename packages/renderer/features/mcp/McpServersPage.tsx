/** The MCP section of the Settings dialog. Every change is stored at once. */
import './mcp.css'
import { ChevronUp, Plus } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useText } from '../../base/i18n/text.ts'
import { Button } from '../../base/kit/Button.tsx'
import { SettingRow, SettingsSectionTitle } from '../../base/kit/SettingRow.tsx'
import { Toggle } from '../../base/kit/Toggle.tsx'
import { preferences, setPreference } from '../../base/state/preferences.ts'
import { McpServerForm } from './McpServerForm.tsx'
import { McpServerRow } from './McpServerRow.tsx'
import { summarize } from './mcpServers.ts'
import { startMcpStatusFeed } from './mcpStatusStore.ts'

export function McpServersPage() {
  const t = useText()
  const isEnabled = preferences((state) => state.mcpEnabled)
  const servers = preferences((state) => state.mcpServers).map(summarize)
  const [isFormWanted, setFormWanted] = useState(false)
  const isFormOpen = isFormWanted || servers.length === 0
  const [actionError, setActionError] = useState('')
  useEffect(startMcpStatusFeed, [])

  return (
    <div className="mcp-page ui-stack">
      <header className="settings__heading">
        <SettingsSectionTitle>{t('mcp.title')}</SettingsSectionTitle>
        <Button
          size="sm"
          icon={isFormOpen ? <ChevronUp /> : <Plus />}
          aria-expanded={isFormOpen}
          onClick={() => setFormWanted(!isFormWanted)}
        >
          {t(isFormOpen ? 'mcp.collapse' : 'mcp.add')}
        </Button>
      </header>
      <SettingRow label={t('mcp.enable')}>
        <Toggle
          checked={isEnabled}
          ariaLabel={t('mcp.enable')}
          onChange={(isOn) => void setPreference('mcpEnabled', isOn)}
        />
      </SettingRow>
      {isFormOpen && <McpServerForm />}
      {actionError && (
        <p className="ui-notice ui-tone--error" role="alert">
          {actionError}
        </p>
      )}
      {servers.length === 0 ? (
        <p className="ui-note mcp-page__examples">{t('mcp.empty')}</p>
      ) : (
        <ul className="mcp-page__servers">
          {servers.map((server) => (
            <McpServerRow key={server.id} server={server} onError={setActionError} />
          ))}
        </ul>
      )}
      <p className="ui-note">{t('mcp.note')}</p>
    </div>
  )
}
