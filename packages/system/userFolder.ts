/** The user's own folders. On Windows they may lie anywhere: OneDrive's backup, for one, moves them into its own. */
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expandEnv } from './searchPath.ts'
import { registryText } from './windows.ts'

const KEY = 'Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\User Shell Folders'
const VALUES = {
  Desktop: 'Desktop',
  Documents: 'Personal',
  Downloads: '{374DE290-123F-4565-9164-39C4925E467B}',
}

/** It need not exist. */
export function userFolder(name: keyof typeof VALUES): string {
  const moved = process.platform === 'win32' && expandEnv(registryText('HKCU', KEY, VALUES[name]))
  return moved || join(homedir(), name)
}
