/** The health of the plugins' backends in the status bar: the worst state speaks for all. */
import type { BackendState, BackendStatus } from '@larkspan/core/types/plugin-runtime.ts'
import { CircleDot } from 'lucide-react'
import { useText } from '../../base/i18n/text.ts'
import { StatusItem } from '../../base/kit/StatusItem.tsx'
import { uiStore } from '../../base/state/uiStore.ts'
import { backendStatusStore } from './backendStatusStore.ts'
import { pluginTabs } from './pluginTabs.ts'

/**
 * Sums up the backend statuses in one status bar item and shows nothing while there are none.
 * Failures outrank states in transition, which outrank the rest. The tooltip lists each backend on
 * its own line, and a click opens the plugin settings at the installed plugins.
 */
export function BackendsStatusItem() {
  const t = useText()
  const statuses = backendStatusStore((state) => state.statuses)
  if (statuses.length === 0) return null

  const count = (...states: BackendState[]) => statuses.filter(({ state }) => states.includes(state)).length
  const failed = count('failed', 'crashed')
  // With one crashed, one starting and one ready, `failed` is 1 and the tone is danger. With one
  // ready and one stopped, neither earlier case holds, so the text gets ready 1 and total 2.
  const { tone, text } = failed
    ? ({ tone: 'danger', text: t('backend.failed', { failed }) } as const)
    : count('starting', 'downloading', 'resolving', 'stopping')
      ? ({ tone: 'warning', text: t('backend.starting') } as const)
      : ({
          tone: 'success',
          text: t('backend.ready', { ready: count('ready'), total: statuses.length }),
        } as const)
  return (
    <StatusItem
      icon={<CircleDot />}
      tone={tone}
      title={statuses.map(describe).join('\n')}
      onClick={showInstalledPlugins}
    >
      {text}
    </StatusItem>
  )
}

function showInstalledPlugins(): void {
  pluginTabs.setState({ manager: 'installed' })
  uiStore.getState().openSettings('plugins')
}

/**
 * Gives for example "p:default=crashed (reason)", or "p:default=ready" when there is no error.
 */
function describe({ pluginId, backendId, state, error }: BackendStatus): string {
  return `${pluginId}:${backendId}=${state}${error ? ` (${error})` : ''}`
}
