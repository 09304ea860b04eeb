/** Where the program and the user's data lie. `APPDATA` moves the per-user data, the home folder all else. */
import { homedir } from 'node:os'
import { join, resolve } from 'node:path'

export const appRoot = resolve(import.meta.dirname, '..', '..', '..')
export const resourcesFolder = join(appRoot, 'resources')

export { getUserDataPath } from '@larkspan/system/getUserDataPath.ts'

export const getConfigPath = (): string => join(process.env.APPDATA || homedir(), 'Pelorand', 'config.json')

export const defaultWorkspacePath = (): string => join(homedir(), 'Documents', 'PelorandProjects')
