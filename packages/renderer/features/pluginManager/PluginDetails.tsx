/** What one installed plugin brings, and how its backends stand. */

import type { PluginManifest, PluginTool } from '@larkspan/core/types/plugin.ts'
import type { PluginListItem } from '@larkspan/core/types/plugin-runtime.ts'
import { ArrowLeft } from 'lucide-react'
import { Fragment, type ReactNode, useEffect, useState } from 'react'
import { bridge } from '../../base/bridge.ts'
import { useText } from '../../base/i18n/text.ts'
import { Button } from '../../base/kit/Button.tsx'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { manifestText } from '../plugins/manifestText.ts'
import { BackendStatusRow } from './BackendStatusRow.tsx'
import { PluginTile } from './PluginRow.tsx'

/**
 * The header is drawn at once from the list entry; the sections below it need the manifest, which
 * is fetched separately.
 */
export function PluginDetails({ plugin, onBack }: { plugin: PluginListItem; onBack(): void }) {
  const t = useText()
  const [manifest, setManifest] = useState<PluginManifest | null>(null)
  // The dependency is the plugin object and not its id, so when a reloaded list brings a new
  // object for the same plugin, the manifest is read again. `void` makes the effect return
  // undefined, since React would take a returned value for the cleanup function.
  useEffect(() => void bridge.plugins.getManifest(plugin.id).then(setManifest, ignoreFailure), [plugin])
  return (
    <div className="plugin-details ui-stack">
      <Button autoFocus size="sm" variant="ghost" icon={<ArrowLeft />} onClick={onBack}>
        {t('pluginDetails.back')}
      </Button>
      <header>
        <PluginTile plugin={plugin} size={34} />
        <div>
          <b className="plugin-details__name">{manifestText(plugin.id, plugin.name)}</b>
          <span className="ui-note">v{plugin.version}</span>
        </div>
      </header>
      <p className="ui-note">{manifestText(plugin.id, plugin.description)}</p>
      {manifest ? (
        <Contents plugin={plugin} manifest={manifest} />
      ) : (
        <p className="ui-note">{t('pluginManager.loading')}</p>
      )}
    </div>
  )
}

function Contents({ plugin, manifest }: { plugin: PluginListItem; manifest: PluginManifest }) {
  const t = useText()
  // Backends of type stdio get no status row and are not counted. One without an id goes by
  // 'default', the same name that placeOf gives to a tool without a backendId.
  const backends = (manifest.backends ?? [])
    .filter(({ type }) => type !== 'stdio')
    .map(({ id }) => id ?? 'default')
  // A missing description becomes an empty string, so that manifestText gets text in every case;
  // Entries leaves out a description that is empty.
  const tools = (manifest.tools ?? []).map(({ name, description = '' }) => ({
    name,
    description: manifestText(plugin.id, description),
  }))
  // If the category comes out empty, the capabilities stand in for it, joined as in "a · b". This
  // takes `||`, since `??` would keep the empty string. A fact that is still empty is shown as a
  // dash.
  const facts = {
    developer: plugin.developer,
    category: manifestText(plugin.id, manifest.category ?? '') || plugin.capabilities.join(' · '),
    version: plugin.version,
  }
  return (
    <>
      <Entries
        title={t('pluginDetails.skills')}
        entries={manifest.skills ?? []}
        none={t('pluginDetails.none')}
      />
      <Entries title={t('pluginDetails.tools')} entries={tools} none={t('pluginDetails.noTools')} />
      <Entries
        title={t('pluginDetails.transports')}
        entries={transportLabels(manifest).map((name) => ({ name }))}
        none={t('pluginDetails.none')}
      />
      {backends.length > 0 && (
        <Section title={t('pluginDetails.backends')} count={backends.length}>
          {!plugin.active && <p className="ui-note">{t('pluginDetails.off')}</p>}
          {backends.map((backendId) => (
            <BackendStatusRow key={backendId} plugin={plugin} backendId={backendId} />
          ))}
        </Section>
      )}
      <Section title={t('pluginDetails.facts')}>
        <dl className="plugin-details__facts">
          {(['developer', 'category', 'version'] as const).map((key) => (
            <Fragment key={key}>
              <dt>{t(`pluginDetails.${key}`)}</dt>
              <dd>{facts[key] || '—'}</dd>
            </Fragment>
          ))}
        </dl>
      </Section>
    </>
  )
}

/**
 * An empty list keeps its section, with a count of 0 and the `none` text. Names are the React
 * keys, so they have to be unique within one list.
 */
function Entries({
  title,
  entries,
  none,
}: {
  title: string
  entries: { name: string; description?: string }[]
  none: string
}) {
  return (
    <Section title={title} count={entries.length}>
      {entries.length === 0 && <p className="ui-note">{none}</p>}
      {entries.map(({ name, description }) => (
        <div key={name}>
          <code>{name}</code>
          {description && <p className="ui-note">{description}</p>}
        </div>
      ))}
    </Section>
  )
}

/**
 * Without a count the note stays blank, as for the facts; a count of 0 is still printed.
 */
function Section({ title, count, children }: { title: string; count?: number; children: ReactNode }) {
  return (
    <section className="ui-stack">
      <div className="ui-heading">
        <h3>{title}</h3>
        <span className="ui-note">{count}</span>
      </div>
      {children}
    </section>
  )
}

/** Where the plugin's tools run, each place once. */
function transportLabels({ tools, mcpServers }: PluginManifest): string[] {
  // A backend tool without a backendId gives "backend · default". An http tool has no place, and
  // the filter drops the undefined, so its label is plain "http" without a separator.
  const labels = (tools ?? []).map((tool) => [tool.transport, placeOf(tool)].filter(Boolean).join(' · '))
  // Servers are listed even if no tool names them. A tool on the mcp server "x" and the server "x"
  // itself both give "mcp · x", which the Set keeps once; Entries relies on that for its keys.
  return [...new Set([...labels, ...(mcpServers ?? []).map(({ name }) => `mcp · ${name}`)])]
}

/**
 * Undefined means that the transport alone is the label. For the transports not named here, the
 * transport is also the key of the tool's field that holds the service.
 */
function placeOf(tool: PluginTool): string | undefined {
  const { transport } = tool
  if (transport === 'backend') return tool.backend?.backendId ?? 'default'
  if (transport === 'mcp') return tool.mcp?.server
  return transport === 'http' || transport === 'mqtt' ? undefined : tool[transport]?.service
}
