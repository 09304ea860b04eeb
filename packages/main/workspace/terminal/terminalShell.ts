import { defaultShell } from '@larkspan/core/settings/defaultShell.ts'
import { getExtra } from '../../base/settings/store.ts'

/** The shell that the next terminal starts. */
export const terminalShell = (): string =>
  getExtra('terminalShell').trim() || defaultShell(process.platform === 'win32')
