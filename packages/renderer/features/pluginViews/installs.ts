/** What the Arduino plugin's pages install. Each rejects with the installer's own reason, which only its events tell. */
import { errorText } from '@larkspan/core/result.ts'
import { roreruzOZI } from '../../base/bridge.ts'

const { core, library } = roreruzOZI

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

export async function installLibrary(name: string, version?: string): Promise<void> {
  let failure: string | undefined
  const stopListening = library.onInstallProgress((event) => {
    if (event.name === name && event.stage === 'error') failure = event.error
  })
  await library.install(name, version).finally(stopListening)
  if (failure) throw new Error(failure)
}
