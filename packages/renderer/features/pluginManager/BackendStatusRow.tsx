import type { BackendState, PluginListItem } from '@larkspan/core/types/plugin-runtime.ts'
import { CircleStop, RotateCw } from 'lucide-react'
import { bridge } from '../../base/bridge.ts'
import { useText } from '../../base/i18n/text.ts'
import type { Tone } from '../../base/kit/Badge.tsx'
import { IconButton } from '../../base/kit/IconButton.tsx'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { backendStatusStore } from '../plugins/backendStatusStore.ts'

const LOG_LINES = 15
const TONES: Partial<Record<BackendState, Tone>> = {
  ready: 'success',
  starting: 'warning',
  downloading: 'warning',
  resolving: 'warning',
  failed: 'error',
  crashed: 'error',
}

export function BackendStatusRow({ plugin, backendId }: { plugin: PluginListItem; backendId: string }) {
  const t = useText()
  const status = backendStatusStore(({ statuses }) =>
    statuses.find((each) => each.pluginId === plugin.id && each.backendId === backendId),
  )
  const { state = 'idle', pid, port, owned, error, logs = [] } = status ?? {}
  const process = [pid && `pid ${pid}`, port && `:${port}`].filter(Boolean).join(' · ')
  // Whose a backend is, is known only once it is ready.
  const isReused = state === 'ready' && !owned
  const { restart, stop } = bridge.backend
  return (
    <div className="backend-row">
      <div className="ui-heading">
        <span className={`ui-dot ui-tone--${TONES[state] ?? 'muted'}`} />
        <code>{backendId}</code>
        <span className="ui-note">{t(`pluginDetails.state.${state}`)}</span>
      </div>
      <IconButton
        size="sm"
        label={t('pluginDetails.restart')}
        icon={<RotateCw />}
        disabled={!plugin.active}
        onClick={() => restart(plugin.id, backendId).catch(ignoreFailure)}
      />
      <IconButton
        size="sm"
        label={t('pluginDetails.stop')}
        icon={<CircleStop />}
        disabled={!plugin.active}
        onClick={() => stop(plugin.id).catch(ignoreFailure)}
      />
      {process && (
        <code className="ui-tone--muted">{isReused ? process + t('pluginDetails.reused') : process}</code>
      )}
      {error && <p className="ui-note ui-tone--error">{error}</p>}
      {logs.length > 0 && <pre>{logs.slice(-LOG_LINES).join('\n')}</pre>}
    </div>
  )
}
