/** The choosers that the page may open. What the user picks in one becomes a path that the page may name. */
import { existsSync, lstatSync, realpathSync } from 'node:fs'
import { join } from 'node:path'
import type { FileFilter } from '@larkspan/core/channels/settings.ts'
import { isInLibrary } from '@larkspan/core/project/isInLibrary.ts'
import { isOnNetwork } from '@larkspan/system/networkPaths.ts'
import { within } from '@larkspan/system/pathGuard.ts'
import { desktop } from '../../base/desktop.ts'
import { say } from '../../base/say.ts'
import { getWorkspacePath } from '../../base/settings/store.ts'
import {
  chosenFolders,
  getCurrentProjectPath,
  getCurrentWorkspacePath,
  pickedFiles,
  saveAsTargets,
} from './trust.ts'

/** Where a chooser opens: `null` leaves it to the chooser, no path means near the user's work. */
type StartPath = string | null | undefined

export async function chooseFolder(title: string, start?: StartPath, note?: string): Promise<string | null> {
  const defaultPath = firstExisting(start, getCurrentWorkspacePath(), getCurrentProjectPath())
  const folders = await desktop().dialogs.open({ title, kind: 'folder', note, defaultPath })
  chosenFolders.add(...folders)
  return folders[0] ?? null
}

/** A link stands for the folder that it leads to: through the link, every file would count as leaving the workspace. */
export async function chooseProjectFolder(start?: string, note?: string): Promise<string | null> {
  const chosen = await chooseFolder(say('project.chooser.open'), start, note)
  if (chosen === null || !lstatSync(chosen).isSymbolicLink()) return chosen
  const folder = realpathSync(chosen)
  chosenFolders.add(folder)
  return folder
}

export async function chooseFiles(
  kind: 'file' | 'files',
  filters: FileFilter[] | undefined,
  start: StartPath,
): Promise<string[] | null> {
  const defaultPath = firstExisting(start, getCurrentProjectPath(), getCurrentWorkspacePath())
  const files = await desktop().dialogs.open({
    title: say('project.chooser.file'),
    kind,
    filters,
    defaultPath,
  })
  if (files.length === 0) return null
  pickedFiles.add(...files)
  return files
}

/** Proposes no place inside the open project, which can be its own workspace, nor inside a library. */
export async function chooseProjectCopyPlace(name: string): Promise<string | null> {
  const [workspace, project] = [getCurrentWorkspacePath(), getCurrentProjectPath()]
  const isTaken = isInLibrary(workspace) || within(project, workspace)
  const path = await desktop().dialogs.save({
    title: say('project.chooser.saveAs'),
    defaultPath: join(isTaken ? getWorkspacePath() : workspace, name),
    newFolder: true,
  })
  if (path) saveAsTargets.add(path)
  return path
}

export function chooseExportPlace(name: string): Promise<string | null> {
  const filters = [
    { name: 'Markdown', extensions: ['md'] },
    { name: 'Text', extensions: ['txt'] },
  ]
  return desktop().dialogs.save({ defaultPath: join(getCurrentWorkspacePath(), name), filters })
}

function firstExisting(start: StartPath, ...others: string[]): string | undefined {
  const mayExist = (path?: string) => path && (isOnNetwork(path) || existsSync(path))
  return start === null ? undefined : [start, ...others].find(mayExist)
}
