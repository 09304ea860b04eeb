/** The editor's way to the files, through the core process. */

import { oneAtATime } from '@larkspan/core/async/oneAtATime.ts'
import { errorText } from '@larkspan/core/result.ts'
import type { ProjectFileEntry, ProjectInfo } from '@larkspan/core/types/project.ts'
import { bridge } from '../../base/bridge.ts'
import { t } from '../../base/i18n/text.ts'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { showToast } from '../../base/kit/showToast.ts'
import { uiStore } from '../../base/state/uiStore.ts'
import { baseName, parentDir } from './paths.ts'
import { isImage } from './tabs.ts'

/**
 * Runs work on the tabs' files one after another. Otherwise a slow read could put an older text over one that
 * has been saved since, and a save could meet a workspace that is just being moved.
 */
export const inTurn = oneAtATime()

/** The text for a tab, or nothing after a toast that says why: a tab with a wrong text would be saved over the file. */
export async function readForTab(path: string): Promise<string | undefined> {
  try {
    const text = await bridge.project.readFile(path)
    if (!isImage(path) && text.includes('\0')) throw new Error(t('editor.notText'))
    return text
  } catch (error) {
    showToast(t('editor.openFailed', { name: baseName(path), msg: errorText(error) }))
    return undefined
  }
}

/** Makes a project the core's current one: only then may its files be read and saved. */
export async function enterProject({ path }: Pick<ProjectInfo, 'path'>): Promise<void> {
  // In this order: where the core does not trust the parent folder, it takes the current project's own.
  await bridge.project.setCurrent(path).catch(warn)
  await moveWorkspace(parentDir(path))
}

/** The core process stops watching the project that was open. */
export async function leaveProject(): Promise<void> {
  await bridge.project.setCurrent('').catch(ignoreFailure)
}

/** A closed project that was its own workspace is no place for new ones: they would lie in its folder. */
export async function leaveWorkspace({ path }: Pick<ProjectInfo, 'path'>): Promise<void> {
  if (uiStore.getState().currentWorkspace === path) await moveWorkspace('')
}

/** Without a folder it becomes the saved one. */
const moveWorkspace = (folder: string): Promise<void> =>
  bridge.workspace.setCurrent(folder).then((currentWorkspace) => uiStore.setState({ currentWorkspace }), warn)

const warn = (error: unknown) => console.warn('[Editor] could not enter the project:', error)

/** The file that a project shows when it opens. */
export function firstFileOf(project: ProjectInfo): ProjectFileEntry | undefined {
  const files = project.files.filter((file) => !file.isDir)
  return (
    files.find((file) => file.path === project.mainFile) ??
    files.find((file) => /^main\.(c|cpp|cc|h|hpp)$/i.test(file.name)) ??
    files.find((file) => /^index\.(c|cpp|ts|js|py|rs)$/i.test(file.name)) ??
    files[0]
  )
}
