/** Where the program and the user's data lie. `APPDATA` moves the per-user data, the home folder all else. */
import { existsSync } from 'node:fs'
import { homedir } from 'node:os'
import { join, resolve } from 'node:path'
import { userFolder } from '@larkspan/system/userFolder.ts'

export const appRoot = resolve(import.meta.dirname, '..', '..', '..')
export const resourcesFolder = join(appRoot, 'resources')

export { getUserDataPath } from '@larkspan/system/getUserDataPath.ts'

export const getConfigPath = (): string => join(process.env.APPDATA || homedir(), 'Pelorand', 'config.json')

/** In the user's documents. Where it once was made in the home folder's own, it stays: projects and libraries lie in it. */
export function defaultWorkspacePath(): string {
  const inHome = join(homedir(), 'Documents', 'PelorandProjects')
  return existsSync(inHome) ? inHome : join(userFolder('Documents'), 'PelorandProjects')
}
