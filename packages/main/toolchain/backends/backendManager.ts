/** The backends of all active plugins: one supervisor for each, made when it is first needed. */
import { EventEmitter } from 'node:events'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import type { Result } from '@larkspan/core/result.ts'
import type { PluginBackend } from '@larkspan/core/types/plugin.ts'
import type { BackendState, BackendStatus } from '@larkspan/core/types/plugin-runtime.ts'
import { cleanupStalePids } from '@larkspan/system/pidfiles.ts'
import { sendToPage, untilPageListens } from '../../base/events.ts'
import { getUserDataPath } from '../../base/folders.ts'
import { say } from '../../base/say.ts'
import { appendLog } from '../plugins/appendLog.ts'
import { retryDeps } from '../plugins/dependencies.ts'
import { pluginManager } from '../plugins/manager.ts'
import { BackendProcess } from './BackendProcess.ts'
import { daemonHandshake, noteBackendStatus, setArduinoReadiness } from './daemonBackend.ts'
import { resolveBackendDef } from './resolveBackendDef.ts'

const STARTUP_REPORT_LATEST_MS = 12_000

/** By `<plugin id>:<backend id>`, in the order in which they were made. */
const supervisors = new Map<string, BackendProcess>()
let isShutDown = false

export const backendEvents = new EventEmitter<{ ready: [] }>()

/** Those of a plugin that was switched off are of no interest to anybody. */
export const listBackends = (): BackendStatus[] =>
  [...supervisors.values()]
    .map((each) => each.getStatus())
    .filter(({ pluginId }) => pluginManager.isActive(pluginId))

/** Ends the backends that a crash of this program left running. It must begin before any is started. */
export const endLeftoverBackends = (): Promise<void> => cleanupStalePids(pidfileFolder())

/** Starts the backends that start with the program, in the background, and tells the page how that went. */
export function startAllEnabled(): void {
  const starts = pluginManager.listActiveManifests().flatMap(({ id }) =>
    managedBackends(id)
      .filter((def) => def.autoStart !== false)
      .map((def) => supervisorOf(id, def).start()),
  )
  if (supervisors.size === 0) setArduinoReadiness({ ready: true })
  const latest = delay(STARTUP_REPORT_LATEST_MS, undefined, { ref: false })
  void Promise.race([Promise.all(starts), latest])
    .then(untilPageListens)
    .then(sendStartupReport)
}

/** Starts an active plugin's backends, or waits for their start, and tells why when one does not become ready. */
export async function ensureBackend(pluginId: string): Promise<Result> {
  if (!activeManifest(pluginId)?.backends?.length) {
    return { ok: false, error: say('backend.noneToStart', { pluginId }) }
  }
  return oneAfterTheOther(pluginId, undefined, (supervisor) => supervisor.start())
}

/** Stops and starts one backend of a plugin, or all of them. A recent failure does not hold this back. */
export function restartBackend(pluginId: string, backendId?: string): Promise<Result> {
  return oneAfterTheOther(pluginId, backendId, async (supervisor) => {
    // Asked for in one go: a stop that comes later, such as the shutdown, then calls this start off.
    await Promise.all([supervisor.stop(), supervisor.start()])
  })
}

export async function stopPluginBackends(pluginId: string): Promise<void> {
  await Promise.all(supervisorsOf(pluginId).map(([, supervisor]) => supervisor.stop()))
}

/** Stops the backends of a plugin that is removed or replaced, and drops what its manifest said of them. */
export async function forgetPluginBackends(pluginId: string): Promise<void> {
  await stopPluginBackends(pluginId)
  const stopped = supervisorsOf(pluginId)
  for (const [key] of stopped) supervisors.delete(key)
  // A compile may have started one again meanwhile; nobody could stop it later.
  await Promise.all(stopped.map(([, supervisor]) => supervisor.stop()))
}

/** For the program's end, which cancels a build: that alone would start the daemon anew. */
export function refuseBackendStarts(): void {
  isShutDown = true
}

export async function stopAllBackends(): Promise<void> {
  await Promise.all([...supervisors.values()].map((supervisor) => supervisor.stop()))
}

async function oneAfterTheOther(
  pluginId: string,
  onlyBackendId: string | undefined,
  bringUp: (supervisor: BackendProcess) => Promise<void>,
): Promise<Result> {
  let result: Result = { ok: true }
  for (const def of managedBackends(pluginId)) {
    if (onlyBackendId && backendIdOf(def) !== onlyBackendId) continue
    if (!activeManifest(pluginId)) return { ok: false, error: say('backend.noneToStart', { pluginId }) }
    const supervisor = supervisorOf(pluginId, def)
    await bringUp(supervisor)
    const { state, error, backendId } = supervisor.getStatus()
    if (state !== 'ready') result = { ok: false, error: error ?? say('backend.notReady', { backendId }) }
  }
  return result
}

function supervisorOf(pluginId: string, def: PluginBackend): BackendProcess {
  const backendId = backendIdOf(def)
  const key = `${pluginId}:${backendId}`
  const supervisor =
    supervisors.get(key) ??
    new BackendProcess({
      pluginId,
      backendId,
      def,
      pidfilePath: join(pidfileFolder(), `${pluginId}-${encodeURIComponent(backendId)}.pid`),
      resolve: () => resolveBackendDef(def, pluginId),
      downloadDeps: async () => (await retryDeps(pluginId)).depsReady,
      ...daemonHandshake(pluginId, def),
      emit: (status) => {
        sendToPage('backend:onChanged', status)
        noteBackendStatus(status)
        if (status.state === 'ready') backendEvents.emit('ready')
      },
      logSink: (line) => {
        console.log(`[backend:${pluginId}] ${line}`)
        appendLog(pluginId, line)
      },
    })
  supervisors.set(key, supervisor)
  return supervisor
}

function sendStartupReport(): void {
  const among = (...states: BackendState[]) => listBackends().filter(({ state }) => states.includes(state))
  sendToPage('backend:onStartupReport', {
    ready: among('ready'),
    failed: among('failed', 'crashed'),
    pending: among('idle', 'resolving', 'downloading', 'starting', 'stopping'),
  })
}

function activeManifest(pluginId: string) {
  return isShutDown ? null : pluginManager.getActiveManifest(pluginId)
}

/** Backends that talk through their standard streams are started by their first request, not from here. */
function managedBackends(pluginId: string): PluginBackend[] {
  return (activeManifest(pluginId)?.backends ?? []).filter(({ type }) => type !== 'stdio')
}

const supervisorsOf = (pluginId: string) => [...supervisors].filter(([key]) => key.startsWith(`${pluginId}:`))
const backendIdOf = (def: PluginBackend) => def.id ?? 'default'
const pidfileFolder = () => join(getUserDataPath(), 'backend-pids')
