/** The files that the searching tools look at: no links, no hidden or generated folders, nothing that git is told to ignore. */
import type { Dirent } from 'node:fs'
import { join, relative, sep } from 'node:path'
import { listFolder, textOf } from '@larkspan/system/lookAround.ts'
import { isTemporarySibling } from '@larkspan/system/writeStoredFile.ts'
import { isHiddenFolder } from '../../../workspace/project/scanProjectFiles.ts'
import { isSharedName } from '../../../workspace/project/sharedFolders.ts'

/** What systems, git and this program leave in every folder. */
const CLUTTER = /^\.(?:_|DS_Store$|git$|pelorand\.json$)/

/** A project's checks lie in `.github`. Other hidden folders hold caches, or copies of everything. */
export const isPassedOver = (entry: Dirent): boolean =>
  entry.isDirectory()
    ? isHiddenFolder(entry.name) && entry.name !== '.github'
    : CLUTTER.test(entry.name) || isTemporarySibling(entry.name)

export interface WorkspaceFile {
  path: string
  /** From the workspace, with "/" between its segments. */
  label: string
}

/**
 * Each folder gives an undefined, so that a caller who makes pauses can do so in a tree without files too. For the files
 * in `committed` the names in `.gitignore` do not count.
 */
export function walkWorkspace(
  workspace: string,
  start: string,
  committed: Set<string>,
): Generator<WorkspaceFile | undefined> {
  const ignored = loadGitignoreNames(workspace)
  const isIgnored = (name: string, label: string) =>
    [name, `/${label}`].some((rule) => ignored.has(rule.toLowerCase())) && !committed.has(label)

  function* walk(folder: string, prefix: string): Generator<WorkspaceFile | undefined> {
    yield undefined
    for (const entry of listFolder(folder)) {
      const { name } = entry
      const label = prefix + name
      if (isPassedOver(entry) || isIgnored(name, label)) continue
      if (entry.isDirectory()) yield* walk(folder + sep + name, `${label}/`)
      else if (entry.isFile()) yield { path: folder + sep + name, label }
    }
  }

  const label = labelOf(workspace, start)
  return walk(start, label && `${label}/`)
}

export const labelOf = (workspace: string, path: string): string =>
  relative(workspace, path).replaceAll(sep, '/')

/**
 * The newest come first, behind them those that `isLate` names; installed libraries last, since a new one would crowd out
 * the user's own files.
 */
export function newestFirst<File extends { label: string; changedAt: number }>(
  files: File[],
  isLate: (file: File) => boolean = () => false,
): File[] {
  const rankOf = (file: File) => (isSharedName(file.label.split('/')[0] ?? '') ? 2 : 0) + Number(isLate(file))
  return files.sort((a, b) => rankOf(a) - rankOf(b) || b.changedAt - a.changedAt)
}

/**
 * What the workspace's `.gitignore` names, in lower case. A plain path counts from the workspace on, and begins with a
 * slash here; of any other rule the last name counts, at any depth.
 */
function loadGitignoreNames(workspace: string): Set<string> {
  const text = textOf(join(workspace, '.gitignore')) ?? ''
  const rules = text.split('\n').map((line) => line.trim().toLowerCase())
  const names = rules
    .filter((rule) => !/^[#!]/.test(rule))
    .map((rule) => rule.replace(/\/$/, ''))
    .map((rule) => {
      const isPath = rule.includes('/') && !/[*?\\]/.test(rule)
      return isPath ? rule.replace(/^\/?/, '/') : (rule.split(/[\\/]/).at(-1) ?? '')
    })
  return new Set(names.filter((name) => !/[*?]/.test(name)))
}
