import { onTestFinished, vi } from 'vitest'
import { getUserDataPath } from '../getUserDataPath.ts'
import { tempFolder } from './tempFolder.ts'

/** Moves the per-user data to a folder that lasts for the running test, with files by their paths in it. */
export function tempUserData(files: Record<string, string> = {}): string {
  const entries = Object.entries({ '/': '', ...files }).map(([path, content]) => [
    `Pelorand/${path}`,
    content,
  ])
  vi.stubEnv('APPDATA', tempFolder(Object.fromEntries(entries)))
  onTestFinished(() => void vi.unstubAllEnvs())
  return getUserDataPath()
}
