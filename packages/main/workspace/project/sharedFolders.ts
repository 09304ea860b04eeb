/**
 * The workspace's folders that other programs read by themselves. It is the Arduino CLI's user folder too: every build and
 * the language help run the programs that `hardware` names. `npx` prefers the programs in `node_modules`.
 */
import { basename, dirname, join, relative, resolve, sep } from 'node:path'
import { realLocation, within } from '@larkspan/system/pathGuard.ts'
import { say } from '../../base/say.ts'
import { getWorkspacePath } from '../../base/settings/store.ts'
import { getCurrentWorkspacePath } from './trust.ts'

/** In any letter case, and with the dots and blanks that Windows drops from a name's end. */
const SHARED_NAME = /^(hardware|libraries|node_modules)[. ]*$/i

export const isSharedName = (name: string): boolean => SHARED_NAME.test(name)

/** Throws for a project's folder that would become one of them. */
export function refuseSharedFolder(folder: string): void {
  const name = basename(folder)
  if (isSharedName(name) && workspaces().includes(realLocation(dirname(resolve(folder)))))
    throw new Error(say('project.nameShared', { name }))
}

/** Whether a file lies in one of them, but not in a library that holds the project. Links must be followed already. */
export function isInSharedFolder(file: string, projectPath = ''): boolean {
  return workspaces().some((workspace) => {
    const [folder = '', library = ''] = within(workspace, file) ? relative(workspace, file).split(sep) : []
    const isOwnLibrary = /^lib/i.test(folder) && within(join(workspace, folder, library), projectPath)
    return isSharedName(folder) && !isOwnLibrary
  })
}

const workspaces = () =>
  [getWorkspacePath(), getCurrentWorkspacePath()].map((path) => realLocation(resolve(path)))
