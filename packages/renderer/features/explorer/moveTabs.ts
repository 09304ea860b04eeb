/** The tabs of a project, edits and all, in another folder that holds the same files: a copy, or its own new place. */
import type { ProjectInfo } from '@larkspan/core/types/project.ts'
import { enterProject } from '../editor/disk.ts'
import { editorStore } from '../editor/editorStore.ts'
import { keepEdits } from '../editor/keepEdits.ts'
import { findKeptTexts } from '../editor/keptTexts.ts'
import { relativePath, resolvePath } from '../editor/paths.ts'
import type { OpenFile } from '../editor/tabs.ts'

const moveListeners = new Set<(from: ProjectInfo) => void>()

/** Tells when the work on the open project goes on in another folder. */
export function onProjectMove(listener: (from: ProjectInfo) => void): () => void {
  moveListeners.add(listener)
  return () => moveListeners.delete(listener)
}

export function moveTabs(from: ProjectInfo, to: ProjectInfo): void {
  const { openFiles, reassociateFile } = editorStore.getState()
  for (const { id } of openFiles) {
    const path = movedPath(id, from, to)
    if (path) reassociateFile(id, path)
  }
  editorStore.setState({ project: to, isProjectGone: false })
  for (const listener of moveListeners) listener(from)
}

/** After another program has renamed the project's folder: the core process knows it again, and has moved its copies there. */
export async function takeEditsToRenamed(to: ProjectInfo): Promise<void> {
  const { project, isProjectGone, openFiles } = editorStore.getState()
  const edited = openFiles.filter((tab) => tab.dirty)
  if (!project || !isProjectGone || edited.length === 0) return
  await keepEdits()
  await enterProject(to)
  const moved = await findKeptTexts(to.path)
  const isThere = ({ id, content }: OpenFile) =>
    moved.some((text) => text.path === movedPath(id, project, to) && text.content === content)
  if (edited.every(isThere)) moveTabs(project, to)
}

/** The main sketch is called as its folder is. */
export function movedPath(id: string, from: ProjectInfo, to: ProjectInfo): string | undefined {
  const path = relativePath(from.path, id)
  const isRenamed = path === `${from.name}.ino` && !to.files.some(({ relativePath }) => relativePath === path)
  return path && resolvePath(to.path, isRenamed ? `${to.name}.ino` : path)
}
