import { isFolder } from '@larkspan/system/lookAround.ts'
import { refreshPathFromRegistry } from '@larkspan/system/searchPath.ts'
import type { SomeHandlers } from '../../base/handlerTypes.ts'
import { chosenFolders, getCurrentWorkspacePath, validateProjectPath } from '../project/trust.ts'
import { openPty, ptyKill, ptyPause, ptyResize, ptyWrite } from './pty.ts'
import { terminalShell } from './terminalShell.ts'

export const terminalHandlers = {
  'pty:open': async ({ cwd = '', ...options }) => {
    refreshPathFromRegistry()
    const folders = [allowedFolder(cwd.trim()), getCurrentWorkspacePath()]
    return openPty([terminalShell()], { ...options, cwd: folders.find(isFolder) ?? process.cwd() })
  },
  'pty:write': ({ data = '' }) => done(ptyWrite(data)),
  'pty:resize': ({ cols, rows }) => done(ptyResize(cols, rows)),
  'pty:pause': ({ isPaused }) => done(ptyPause(isPaused)),
  'pty:kill': () => done(ptyKill()),
} satisfies SomeHandlers

const done = (_: unknown) => ({ ok: true as const })

/** Empty for a folder that the page may not name. */
function allowedFolder(folder: string): string {
  try {
    return !folder || chosenFolders.has(folder) ? folder : validateProjectPath(folder)
  } catch {
    return ''
  }
}
