/** Libraries for the library manager: from the daemon where it can serve, else from the command line. */

import { errorText } from '@larkspan/core/result.ts'
import type { LibraryInfo, LibraryInstallProgress } from '@larkspan/core/types/arduino.ts'
import { sendToPage } from '../../../base/events.ts'
import { say } from '../../../base/say.ts'
import { grpcConnection } from '../../backends/grpcConnection.ts'
import { findCLI } from '../../plugins/arduinoLocation.ts'
import { explainNothingFound } from '../cli/explainNothingFound.ts'
import { oneLibraryAtATime } from '../cli/oneInstallAtATime.ts'
import { searchOperands, withVersion } from '../cli/operands.ts'
import { WORK_SILENCE_MS } from '../cli/patience.ts'
import { runCLIJson, runCli } from '../cli/runCli.ts'
import { refreshDaemon } from '../daemon/refreshDaemon.ts'
import { whyNoCli } from '../gate.ts'
import { cancellable } from './cancellable.ts'
import { readLibraries } from './catalogRecords.ts'
import { keepingOld } from './keepingOld.ts'
import { installLibrary, listLibraries, searchLibraries } from './libraryService.ts'
import type { LibraryChoice } from './presentLibraries.ts'
import { librariesReplacedBy } from './presentLibraries.ts'

/** The command line tells no progress, so each piece of its output counts as a step. */
const STEP_PERCENT = 5
const MAX_GUESSED_PERCENT = 90

/** With every release of every match, the command line's answer to a short query would pass its output limit. */
export const findLibraries = (query: string): Promise<LibraryInfo[]> =>
  searchLibraries(query)
    .catch(() => askCli('search', '--omit-releases-details', ...searchOperands(query)))
    .then(explainNothingFound)

export const installedLibraries = (): Promise<LibraryInfo[]> => listLibraries().catch(() => askCli('list'))

/** Progress and outcome go to the page as events. Throws only when no install can be attempted. */
export async function installLibraryWithProgress(library: LibraryChoice): Promise<void> {
  const report = (progress: LibraryInstallProgress) => sendToPage('lib:onInstallProgress', progress)
  const { name } = library
  if (!grpcConnection.isConnected() && !findCLI()) throw new Error(whyNoCli())
  try {
    const isInstalled = await cancellable(name, (signal) => installLibraryAnyhow(library, report, signal))
    report(
      isInstalled
        ? { name, stage: 'complete', percent: 100 }
        : { name, stage: 'error', percent: 0, error: '' },
    )
  } catch (error) {
    report({ name, stage: 'error', percent: 0, error: errorText(error) })
  }
}

/**
 * By the daemon, or else by the command line: a build that is cancelled meanwhile restarts the daemon. Throws the reason
 * when that fails too.
 */
export const installLibraryAnyhow = (
  library: LibraryChoice,
  onProgress: (progress: LibraryInstallProgress) => void,
  signal: AbortSignal,
): Promise<void> =>
  oneLibraryAtATime(
    () =>
      keepingOld(
        () => librariesReplacedBy(library),
        () => install(library, onProgress, signal),
        signal,
      ),
    signal,
  )

async function install(
  { name, version }: LibraryChoice,
  onProgress: (progress: LibraryInstallProgress) => void,
  signal: AbortSignal,
): Promise<void> {
  if (grpcConnection.isConnected()) {
    try {
      return await installLibrary({ name, version }, onProgress, signal)
    } catch (error) {
      signal.throwIfAborted()
      console.warn(`[CLI] the daemon could not install ${name}:`, errorText(error))
      onProgress({ name, stage: 'reset', percent: 0 })
    }
  }

  let percent = 0
  const step = () => {
    percent = Math.min(percent + STEP_PERCENT, MAX_GUESSED_PERCENT)
    onProgress({ name, stage: 'installing', percent })
  }
  step()
  const run = await runCli(['lib', 'install', withVersion(name, version)], {
    silenceMs: WORK_SILENCE_MS,
    signal,
    onOutput: step,
  })
  if (!run.ok) throw new Error(run.error)
  if (run.code !== 0) {
    const failed = say('arduinoCli.library.failed', { code: run.code })
    throw new Error([failed, run.stderr.trim()].filter(Boolean).join(': '))
  }
  await refreshDaemon()
}

const askCli = async (...args: string[]) =>
  readLibraries(await runCLIJson(['lib', ...args], { strict: true }))
