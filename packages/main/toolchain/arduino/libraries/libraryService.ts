/** Arduino libraries through the daemon. Everything here throws the reason when it fails. */
import type { LibraryInfo, LibraryInstallProgress } from '@larkspan/core/types/arduino.ts'
import type { ArduinoCoreClient } from '@larkspan/grpc/ArduinoCoreClient.ts'
import type { Instance, LibraryInstallResponse } from '@larkspan/grpc/messages.ts'
import { anySignal } from '@larkspan/system/anySignal.ts'
import { SilenceLimit } from '@larkspan/system/SilenceLimit.ts'
import { say } from '../../../base/say.ts'
import { grpcConnection } from '../../backends/grpcConnection.ts'
import { withVersion } from '../cli/operands.ts'
import { FIRST_SIGN_MS, WORK_SILENCE_MS } from '../cli/patience.ts'
import { runCLIJson } from '../cli/runCli.ts'
import { refreshDaemon } from '../daemon/refreshDaemon.ts'
import { readLibraries } from './catalogRecords.ts'
import { keepingOld } from './keepingOld.ts'
import { type LibraryChoice, presentLibraries } from './presentLibraries.ts'

/** Finding nothing is a failure too: a daemon that has no index says just that, where the command line fetches one. */
export async function searchLibraries(query: string): Promise<LibraryInfo[]> {
  const { client, instance } = await daemon()
  // With every release of every match, a short query's answer outgrows the largest message.
  const request = { instance, search_args: query, omit_releases_details: true }
  const libraries = readLibraries(await client.call('LibrarySearch', request))
  if (libraries.length === 0) throw new Error('gRPC returned empty library search results')
  return libraries
}

let installsUnderWay = 0
let lastLists: Promise<unknown> = Promise.resolve()

/** Fails during an installation: asked then, the Arduino CLI locks itself up for good. */
export async function listLibraries(): Promise<LibraryInfo[]> {
  const { client, instance } = await daemon()
  if (installsUnderWay > 0) throw new Error('A library is being installed')
  const answer = client.call('LibraryList', { instance })
  lastLists = Promise.allSettled([lastLists, answer])
  // The CLI lists them in another order each time.
  return readLibraries(await answer).sort((a, b) => a.name.localeCompare(b.name, 'en'))
}

export async function installLibrary(
  { name, version }: LibraryChoice,
  onProgress: (progress: LibraryInstallProgress) => void,
  signal?: AbortSignal,
): Promise<void> {
  const { client, instance } = await daemon()
  using silence = new SilenceLimit(FIRST_SIGN_MS, WORK_SILENCE_MS)
  let downloadFailure: string | undefined
  const onMessage = (message: LibraryInstallResponse) => {
    silence.hear()
    const end = message.progress?.end
    if (end && !end.success)
      downloadFailure = end.message || say('arduinoCli.library.downloadFailed', { name })
    onProgress({ name, ...readProgress(message) })
  }
  installsUnderWay++
  const ended = anySignal(silence.signal, signal)
  try {
    await lastLists
    await client.stream('LibraryInstall', { instance, name, version }, onMessage, ended)
  } catch (error) {
    throw silence.signal.aborted ? new Error(say('arduinoCli.library.timedOut')) : error
  } finally {
    const release = () => void installsUnderWay--
    if (ended.aborted) void untilFree(client, instance).then(release)
    else release()
  }
  if (downloadFailure) throw new Error(downloadFailure)
}

/** The CLI goes on to unpack what was cancelled. It refuses a library without a name only after that. */
const untilFree = (client: ArduinoCoreClient, instance: Instance) =>
  client.stream('LibraryInstall', { instance, name: '' }, () => {}).catch(() => {})

/** By the command line, so it works without the daemon too. */
export async function uninstallLibrary(name: string): Promise<void> {
  const options = { strict: true, timeoutMs: WORK_SILENCE_MS }
  await keepingOld(
    async () => presentLibraries().filter((library) => library.name === name),
    async () => void (await runCLIJson(['lib', 'uninstall', withVersion(name)], options)),
  )
  await refreshDaemon()
}

/** Before its `Init` has ended, the daemon knows no library. */
async function daemon() {
  await grpcConnection.waitForFirstInit()
  await grpcConnection.waitForInit()
  return { client: grpcConnection.getClient(), instance: grpcConnection.getInstance() }
}

function readProgress({
  progress,
  task_progress: task,
}: LibraryInstallResponse): Omit<LibraryInstallProgress, 'name'> {
  if (progress) {
    const { start, update, end } = progress
    const total = Number(update?.total_size)
    const share = total > 0 ? Number(update?.downloaded) / total : Number(end?.success ?? 0)
    const message = end?.message ?? (start?.label || start?.url) ?? ''
    return { stage: 'downloading', percent: Math.min(100, Math.round(share * 100)), message }
  }
  // Each dependency is a task that completes; only the end of the stream completes the install.
  if (task?.completed) return { stage: 'installing', percent: 100, message: task.message }
  return { stage: 'installing', percent: Math.round(task?.percent ?? 0), message: task?.message ?? '' }
}
