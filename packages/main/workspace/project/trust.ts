/**
 * Which paths the page may name. It is not trusted with paths: files must lie in the workspace in use, and a new
 * place must be one that the user has shown us. Nothing of this outlives the run.
 */
import { homedir } from 'node:os'
import { dirname, isAbsolute, resolve } from 'node:path'
import { realLocation, staysWithin, validateWithin, within } from '@larkspan/system/pathGuard.ts'
import { defaultWorkspacePath } from '../../base/folders.ts'
import { getWorkspacePath } from '../../base/settings/store.ts'

/** What the user chose in a dialog: exact paths. */
class ChosenPaths {
  readonly #paths = new Set<string>()

  add(...paths: string[]): void {
    for (const path of paths) this.#paths.add(resolve(path))
  }

  has(path: string): boolean {
    return this.#paths.has(resolve(path))
  }

  hasOrIsParentOfOne(folder: string): boolean {
    return this.has(folder) || [...this.#paths].some((path) => dirname(path) === folder)
  }
}

export const chosenFolders = new ChosenPaths()
export const saveAsTargets = new ChosenPaths()
export const pickedFiles = new ChosenPaths()
/** The isolated copies that the user has opened from a review, and the projects to which they lead back. */
export const trustedWorktrees = new Set<string>()

/** What the saved workspace was before in this run: a project of it can still be open. */
export const formerWorkspaces = new Set<string>()

const isInsideTrustedWorktree = (path: string) =>
  [...trustedWorktrees].some((root) => staysWithin(root, path))

let currentProject = ''
let workspaceOverride = ''

/** The project that is open in the page, or the empty text. */
export const getCurrentProjectPath = (): string => currentProject
export function setCurrentProjectPath(path: string): void {
  currentProject = path
}

/** Whether the folder is the user's home or holds it, and with it keys, mail and all else. Never a workspace to work in. */
export const holdsHome = (folder: string): boolean =>
  within(realLocation(resolve(folder)), realLocation(homedir()))

/**
 * The workspace in use: it moves with the open project, and is the saved one until then. A home folder that was saved
 * keeps the libraries and gets the new projects, but is not worked in as a whole.
 */
export function getCurrentWorkspacePath(): string {
  if (workspaceOverride) return workspaceOverride
  const saved = getWorkspacePath()
  return holdsHome(saved) ? defaultWorkspacePath() : saved
}
export function setCurrentWorkspacePath(path = ''): void {
  workspaceOverride = path.trim()
}

/** The resolved path when it lies in the workspace in use or a trusted copy; else throws "Access denied: …". */
export const validateProjectPath = (path: string): string =>
  isInsideTrustedWorktree(path) ? resolve(path) : validateWithin(getCurrentWorkspacePath(), path)

/** Whether the user has shown us this folder: it lies in a saved workspace, or was chosen, or holds what was. */
export function isShownByUser(path: string): boolean {
  if (!isAbsolute(path)) return false
  const folder = resolve(path)
  return (
    [getWorkspacePath(), ...formerWorkspaces].some((workspace) => staysWithin(workspace, folder)) ||
    isInsideTrustedWorktree(folder) ||
    chosenFolders.hasOrIsParentOfOne(folder) ||
    saveAsTargets.hasOrIsParentOfOne(folder)
  )
}

/**
 * Whether the page may choose this folder as a new place: for a project or a copy. The open
 * project's parent counts only here. If it made further projects trusted, the page could climb folder by folder.
 */
export const isTrustedWorkspaceAnchor = (path: string): boolean =>
  isShownByUser(path) ||
  (isAbsolute(path) && currentProject !== '' && resolve(path) === dirname(currentProject))

/**
 * The workspace that the page gets when it asks for this one, if any. Where the user has never shown us the open
 * project's parent, or it is too much to work in, the project is its own workspace.
 */
export function workspaceFor(path: string): string | undefined {
  if (isShownByUser(path) && !holdsHome(path)) return path
  return isTrustedWorkspaceAnchor(path) && currentProject ? currentProject : undefined
}

/** The workspace of a project, whether or not it is the open one. */
export function workspaceOf(project: string): string {
  const current = getCurrentWorkspacePath()
  const parent = dirname(project)
  if (within(current, project)) return current
  return isShownByUser(parent) && !holdsHome(parent) ? parent : project
}

/** Whether the page may open this folder as a project: the user has shown us it, or the folder that it lies in. */
export function isTrustedProjectFolder(path: string): boolean {
  const parent = dirname(resolve(path))
  const isShown =
    isShownByUser(path) || (isAbsolute(path) && isShownByUser(parent) && staysWithin(parent, path))
  return isShown && !holdsHome(path)
}
