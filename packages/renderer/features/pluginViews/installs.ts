/** What the Arduino plugin's pages install. Each rejects with the installer's own reason, which only its events tell. */
import { errorText } from '@larkspan/core/result.ts'
import type { LibraryLosses } from '@larkspan/core/types/arduino.ts'
import { bridge } from '../../base/bridge.ts'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'

const { core, library } = bridge

/** Those that were begun and have not ended. While one waits for its turn, no event tells of it. */
export const librariesUnderWay = new Set<string>()

/** The core knows nothing of an installation before it is known what that would delete. */
const cancels = new Map<string, () => void>()

export function cancelLibrary(name: string): Promise<unknown> {
  cancels.get(name)?.()
  return library.cancelInstall(name)
}

export async function installPlatform(id: string, version?: string): Promise<void> {
  let complaint: string | undefined
  const stopListening = core.onInstallProgress((event) => {
    if (event.id === id && event.type === 'stderr') complaint = event.line
  })
  try {
    await core.installWithProgress(id, version)
  } catch (error) {
    throw new Error(complaint ?? errorText(error))
  } finally {
    stopListening()
  }
}

/** With `asksFirst` it only answers what the user would lose, if anything. The page that asked may be gone by then. */
export async function installLibrary(
  name: string,
  version: string | undefined,
  asksFirst: boolean,
): Promise<LibraryLosses | undefined> {
  const cancelled = Promise.withResolvers<'cancelled'>()
  cancels.set(name, () => cancelled.resolve('cancelled'))
  const search = asksFirst ? library.findLosses(name, version).catch(ignoreFailure) : undefined
  const losses = await Promise.race([search, cancelled.promise])
  if (losses === 'cancelled') return undefined
  if (losses && losses.work.length + losses.foreign.length > 0) return losses
  let failure: string | undefined
  const stopListening = library.onInstallProgress((event) => {
    if (event.name === name && event.stage === 'error') failure = event.error
  })
  librariesUnderWay.add(name)
  await library.install(name, version).finally(() => {
    librariesUnderWay.delete(name)
    stopListening()
  })
  if (failure) throw new Error(failure)
  return undefined
}
