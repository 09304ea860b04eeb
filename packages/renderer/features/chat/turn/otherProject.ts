/** A chat goes on when another project opens, as after Save As: its files are then not the ones on the screen. */
import { t } from '../../../base/i18n/text.ts'
import { askToConfirm } from '../../../base/kit/askToConfirm.ts'
import { getWorkspace } from '../../../base/state/useWorkspace.ts'
import { editorStore } from '../../editor/editorStore.ts'
import { baseName, isInside, parentDir, resolvePath } from '../../editor/paths.ts'
import { aiStore } from '../aiStore.ts'

/** The folder of the project that is not open and to which one of the files belongs. */
export function otherProjectOf(paths: string[]): string | undefined {
  const path = paths.find((path) => !isOnScreen(path))
  if (path === undefined) return undefined
  const { sessionProject } = aiStore.getState()
  return sessionProject && isInside(sessionProject.path, path) ? sessionProject.path : parentDir(path)
}

/** Asks the user before files of such a project are changed. */
export async function mayChange(paths: string[]): Promise<boolean> {
  const path = otherProjectOf(paths)
  if (path === undefined) return true
  const question = t('ai.otherProject.question', { name: baseName(path), path })
  return askToConfirm(t('ai.otherProject.go'), question)
}

/** Libraries belong to every project. Without one, the chat is about whatever its files are. */
function isOnScreen(path: string): boolean {
  const { project } = editorStore.getState()
  return (
    !project ||
    [project.path, resolvePath(getWorkspace(), 'libraries')].some((folder) => isInside(folder, path))
  )
}
