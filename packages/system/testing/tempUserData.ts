import { onTestFinished, vi } from 'vitest'
import { getUserDataPath } from '../getUserDataPath.ts'
import { tempFolder } from './tempFolder.ts'

/** Moves the per-user data to a folder that lasts for the running test. */
export function tempUserData(): string {
  vi.stubEnv('APPDATA', tempFolder({ 'Pelorand/': '' }))
  onTestFinished(() => void vi.unstubAllEnvs())
  return getUserDataPath()
}
