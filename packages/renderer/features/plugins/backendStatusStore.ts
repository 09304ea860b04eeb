/** The states of the plugins' backend processes, and the toasts when one fails. */
import { joinStops } from '@larkspan/core/async/joinStops.ts'
import type { BackendStatus, StartupReport } from '@larkspan/core/types/plugin-runtime.ts'
import { bridge, onConnect } from '../../base/bridge.ts'
import { t } from '../../base/i18n/text.ts'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { makeStore } from '../../base/kit/makeStore.ts'
import { showToast } from '../../base/kit/showToast.ts'

/**
 * Keeps the last known status of each backend and the latest startup report, and raises toasts for
 * crashes and failed starts. `followBackends` feeds the store from two sources: the full list,
 * which replaces everything, and single change events, which update one entry. The function it
 * returns ends the subscriptions.
 */
const CRASH_TOAST_PAUSE_MS = 60_000

interface BackendStatusStore {
  statuses: BackendStatus[]
  startupReport: StartupReport | null
  upsert(status: BackendStatus): void
  replace(statuses: BackendStatus[]): void
  setReport(report: StartupReport): void
}

export const backendStatusStore = makeStore<BackendStatusStore>((set, get) => ({
  statuses: [],
  startupReport: null,
  upsert(status) {
    const { statuses } = get()
    const index = statuses.findIndex(
      (old) => old.pluginId === status.pluginId && old.backendId === status.backendId,
    )
    // A plugin may have several backends, so only both ids together identify an entry. `with`
    // returns a copy, so subscribers see a new array.
    set({ statuses: index < 0 ? [...statuses, status] : statuses.with(index, status) })
  },
  replace: (statuses) => set({ statuses }),
  setReport: (startupReport) => set({ startupReport }),
}))

export function followBackends(): () => void {
  const { upsert, replace, setReport } = backendStatusStore.getState()
  // Keyed by plugin, so two backends of one plugin share a single pause.
  const lastCrashToast = new Map<string, number>()
  // Without the list, the events fill the store as they come.
  const load = () => void bridge.backend.list().then(replace, ignoreFailure)

  return joinStops(
    onConnect(load),
    bridge.backend.onChanged((status) => {
      upsert(status)
      const { state, pluginId } = status
      // Its plugin may have been switched off or removed, and then it no longer counts.
      if (state === 'stopped') load()
      if (state !== 'crashed' || Date.now() - (lastCrashToast.get(pluginId) ?? 0) <= CRASH_TOAST_PAUSE_MS)
        return
      // Noted only when a toast is shown, so silent crashes do not prolong the pause. After a
      // toast at 0 s, a crash at 30 s stays silent and one at 61 s is told.
      lastCrashToast.set(pluginId, Date.now())
      showToast(t('backend.crashed', { pluginId }))
    }),
    bridge.backend.onStartupReport((report) => {
      setReport(report)
      const ids = report.failed.map(({ pluginId }) => pluginId)
      if (ids.length > 0)
        showToast(t('backend.startFailed', { n: ids.length, ids: ids.join(t('common.listSeparator')) }))
    }),
  )
}
