/** Which repositories, folders and files the page may name. Each check throws its refusal, worded for the user. */
import { dirname, resolve } from 'node:path'
import { assertNoSymlinkEscape, pathOnDisk, staysWithin } from '@larkspan/system/pathGuard.ts'
import { say } from '../base/say.ts'
import { getCurrentWorkspacePath, isTrustedWorkspaceAnchor } from '../workspace/project/trust.ts'
import { absToRepoRel, samePath } from './paths.ts'
import type { GitRunner } from './run/makeRunner.ts'
import { type Repo, repoAt } from './run/repoAt.ts'

export function isInWorkspace(path: string): boolean {
  const workspace = getCurrentWorkspacePath()
  return staysWithin(workspace, path) || staysWithin(pathOnDisk(workspace), pathOnDisk(path))
}

/** The resolved path; the workspace itself when none is given. */
export function inWorkspace(path?: string): string {
  const target = path || getCurrentWorkspacePath()
  if (!isInWorkspace(target)) throw new Error(say('git.err.targetOutside'))
  return resolve(target)
}

/** As for a new project: also where the user has shown us the folder, which need not be worked in as a whole. */
export const placeForClone = (parent = ''): string =>
  isTrustedWorkspaceAnchor(parent) ? resolve(parent) : inWorkspace(parent)

/** A repository is trusted when it lies in the workspace, or when it is the one around the workspace. */
export async function repoRootTrusted(runner: GitRunner, root: string): Promise<boolean> {
  if (root.trim() === '') return false
  if (isInWorkspace(root)) return true
  const around = await repoAt(runner, getCurrentWorkspacePath()).ask('rev-parse', '--show-toplevel')
  return around !== null && samePath(around, root)
}

export async function trustedRepo(runner: GitRunner, root: string): Promise<Repo> {
  if (!(await repoRootTrusted(runner, root))) throw new Error(say('git.err.targetOutside'))
  return repoAt(runner, resolve(root))
}

/** The full path of a file of the working tree. */
export const resolveRepoFile = (repo: Repo, rel: string): string => resolveRepoFiles(repo, [rel])[0]!

/** Thousands may lie in one folder, which is looked at once. */
export function resolveRepoFiles({ root }: Repo, rels: string[]): string[] {
  const paths = rels.map((rel) => {
    assertNotGitInternal(rel)
    const abs = resolve(root, rel)
    // Not the root itself either: to git an empty path means every file.
    if (!absToRepoRel(root, abs)) throw new Error(say('git.err.fileOutsideRepo'))
    return abs
  })
  for (const folder of new Set(paths.map((path) => dirname(path)))) assertNoSymlinkEscape(root, folder)
  return paths
}

export function assertNotGitInternal(rel: string): void {
  const kept: string[] = []
  for (const segment of rel.toLowerCase().split(/[\\/]+/)) {
    if (segment === '..') kept.pop()
    else if (segment !== '.') kept.push(segment)
  }
  if (kept.includes('.git')) throw new Error(say('git.err.writeGitInternal'))
}
