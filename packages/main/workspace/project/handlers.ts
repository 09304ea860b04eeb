/** The page's requests about projects and their files. Every path passes `trust.ts` before the disk is touched. */

import { existsSync } from 'node:fs'
import { resolve, sep } from 'node:path'
import type { MainTextKey } from '@larkspan/core/i18n/mainTexts.ts'
import type { ProjectInfo } from '@larkspan/core/types/project.ts'
import { isFolder } from '@larkspan/system/lookAround.ts'
import { removeLeftovers } from '@larkspan/system/removeLeftovers.ts'
import { desktop } from '../../base/desktop.ts'
import type { SomeHandlers } from '../../base/handlerTypes.ts'
import { say } from '../../base/say.ts'
import { chooseProjectCopyPlace, chooseProjectFolder } from './choosers.ts'
import { archiveProject, saveAsProject } from './copyProject.ts'
import { createProject } from './createProject.ts'
import { holds, readDataUrl, readFile, writeFile } from './fileContent.ts'
import { addFile, addFolder, deleteFile, renameFile } from './fileOperations.ts'
import { loadProject } from './loadProject.ts'
import { announceOpenedProject } from './onProjectOpened.ts'
import { announceUserWrite } from './onUserWrite.ts'
import { projectPlugins } from './projectPlugins.ts'
import { addRecentProject, getRecentProjects, removeRecentProject } from './recentProjects.ts'
import { isHiddenFolder } from './scanProjectFiles.ts'
import {
  holdsHome,
  isTrustedProjectFolder,
  isTrustedWorkspaceAnchor,
  setCurrentProjectPath,
  validateProjectPath,
} from './trust.ts'
import { startProjectWatcher } from './watcher.ts'

export const projectHandlers = {
  'project:new': async ({ name, path, type }) => {
    const parent = trustedPlace(path, 'project.badCreatePlace')
    if (type) projectPlugins.activateForType(type)
    return remember(await createProject(name, parent, type || undefined))
  },

  'project:open': () => chooseProject(),
  'project:reopen': async ({ path }) => {
    const isGone = !getRecentProjects().some((recent) => recent.path === path) || !isFolder(path)
    if (isGone) removeRecentProject(path)
    const note = say(isGone ? 'project.chooser.gone' : 'project.chooser.outside', { path })
    return { isGone, project: await chooseProject(isGone ? undefined : path, note) }
  },

  'project:setCurrent': ({ path }) => {
    const folder = isTrustedProjectFolder(path.trim()) ? resolve(path.trim()) : ''
    setCurrentProjectPath(folder)
    startProjectWatcher(folder)
    if (!folder) return folder
    projectPlugins.activateForProject(folder)
    void removeLeftovers(folder, Infinity, (name) => !isHiddenFolder(name))
    announceOpenedProject(folder)
    return folder
  },

  'project:isThere': ({ path }) => isTrustedProjectFolder(path) && isFolder(path),
  'project:listFiles': ({ projectPath }) => loadProject(validateProjectPath(projectPath)),
  'project:readFile': ({ path }) => readFile(validateProjectPath(path)),
  'project:readFileBase64': ({ path }) => readDataUrl(validateProjectPath(path)),
  'project:save': save,
  'project:writeFile': save,

  'project:addFile': ({ projectPath, relPath, content }) => {
    const { path } = addFile(validateProjectPath(projectPath), relPath, content)
    announceUserWrite(path)
    return path
  },
  'project:addFolder': ({ projectPath, relPath }) => addFolder(validateProjectPath(projectPath), relPath),
  'project:deleteFile': ({ projectPath, relPath, isForGood }) =>
    deleteFile(validateProjectPath(projectPath), relPath, isForGood),
  'project:renameFile': ({ projectPath, oldRel, newRel }) =>
    renameFile(validateProjectPath(projectPath), oldRel, newRel),

  'project:revealInFolder': async (input): Promise<true> => {
    const path = validateProjectPath(input.path)
    if (!existsSync(path)) throw new Error(say('project.pathGone', { path }))
    await desktop().showInFolder(path)
    return true
  },

  'project:saveAs': ({ defaultName }) => chooseProjectCopyPlace(defaultName || 'MyProject'),
  'project:saveAsCopy': async ({ projectPath, newFolderPath }) => {
    const target = trustedPlace(newFolderPath, 'project.badCopyPlace')
    const { pelorandConfig: _, ...copy } = remember(
      await saveAsProject(validateProjectPath(projectPath), target),
    )
    return withForwardSlashes(copy)
  },
  'project:archive': ({ projectPath, outputPath }) =>
    archiveProject(
      validateProjectPath(projectPath),
      outputPath ? trustedPlace(outputPath, 'project.badArchivePlace') : undefined,
    ),

  'project:getRecent': getRecentProjects,
  'project:removeRecent': ({ projectPath }) => removeRecentProject(projectPath),
  'project:addRecent': ({ name, path }) => {
    if (isTrustedProjectFolder(path.trim())) addRecentProject(name, resolve(path.trim()))
  },
} satisfies SomeHandlers

function save({ path, content, seen }: { path: string; content: string; seen?: string }): false | undefined {
  const file = validateProjectPath(path)
  if (!writeFile(file, content, seen === undefined ? undefined : (at) => holds(at, seen))) return false
  announceUserWrite(file)
  return undefined
}

async function chooseProject(start?: string, note?: string): Promise<ProjectInfo | null> {
  const folder = await chooseProjectFolder(start, note)
  if (folder === null) return null
  if (holdsHome(folder)) throw new Error(say('project.isHome'))
  return remember(await loadProject(folder))
}

function trustedPlace(path: string, refusal: MainTextKey): string {
  if (!isTrustedWorkspaceAnchor(path.trim())) throw new Error(say(refusal))
  return resolve(path.trim())
}

function remember(project: ProjectInfo): ProjectInfo {
  addRecentProject(project.name, project.path)
  return project
}

function withForwardSlashes(project: ProjectInfo): ProjectInfo {
  const slashed = (path: string) => path.replaceAll(sep, '/')
  return {
    ...project,
    path: slashed(project.path),
    mainFile: slashed(project.mainFile),
    files: project.files.map((file) => ({ ...file, path: slashed(file.path) })),
  }
}
