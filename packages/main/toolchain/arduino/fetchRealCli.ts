/** While the stand-in serves, the real Arduino CLI is fetched, and takes its place between two builds. */
import type { Result } from '@larkspan/core/result.ts'
import { ARDUINO_PLUGIN_ID } from '@larkspan/core/types/plugin.ts'
import { sendToPage } from '../../base/events.ts'
import { say } from '../../base/say.ts'
import { findUsableCLI, holdStandIn, isStandInServing } from '../plugins/arduinoLocation.ts'
import { retryDeps } from '../plugins/dependencies.ts'
import { pluginManager } from '../plugins/manager.ts'
import { changeEntry } from '../plugins/registry.ts'
import { fetchMissingIndexes } from './boardIndexes.ts'
import { applyEnvContributions } from './cliConfig.ts'
import { inTurn } from './compile/buildQueue.ts'
import { restartDaemon } from './daemon/restartDaemon.ts'

let fetching: Promise<Result> | undefined

/** `LARKSPAN_KEEP_STAND_IN` is for tests, which must find the same tools on every machine. */
export function fetchRealCliAtStart(): void {
  if (!process.env.LARKSPAN_KEEP_STAND_IN) void fetchRealCli()
}

/** Callers that ask meanwhile share the one attempt. */
export function fetchRealCli(): Promise<Result> {
  fetching ??= fetchAndSwitch().finally(() => (fetching = undefined))
  return fetching
}

async function fetchAndSwitch(): Promise<Result> {
  await findUsableCLI()
  if (!isStandInServing() || !pluginManager.isActive(ARDUINO_PLUGIN_ID)) return { ok: true }
  holdStandIn(true)
  await retryDeps(ARDUINO_PLUGIN_ID).finally(() => inTurn({ owner: 'program' }, switchIfFetched))
  if (!isStandInServing()) return { ok: true }
  // The plugin works all the same.
  changeEntry(ARDUINO_PLUGIN_ID, { depsReady: true })
  sendToPage('plugins:changed')
  return { ok: false, error: say('arduinoCli.fetchFailed') }
}

async function switchIfFetched(): Promise<void> {
  holdStandIn(false)
  if (isStandInServing()) return
  applyEnvContributions()
  await restartDaemon()
  void fetchMissingIndexes()
}
