/** The recent projects: newest first, at most ten, each folder once. The list never makes anything fail. */
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { parseJson } from '@larkspan/core/json/jsonFields.ts'
import { errorText } from '@larkspan/core/result.ts'
import type { RecentProject } from '@larkspan/core/types/project.ts'
import { statOf } from '@larkspan/system/lookAround.ts'
import { writeStoredFile } from '@larkspan/system/writeStoredFile.ts'
import { setAside } from '../../base/damagedFiles.ts'
import { getUserDataPath } from '../../base/folders.ts'

const MAX_RECENT = 10

const listFile = () => join(getUserDataPath(), 'recent-projects.json')
const legacyListFile = () => join(getUserDataPath(), 'recent-sketches.json')

export function getRecentProjects(): RecentProject[] {
  try {
    return readList()
  } catch {
    return [] // unreadable just now; `changeList` says so when it matters
  }
}

export function addRecentProject(name: string, path: string): void {
  changeList((list) => [{ name, path }, ...without(list, path)].slice(0, MAX_RECENT))
}

export function removeRecentProject(path: string): void {
  changeList((list) => without(list, path))
}

/** A file that cannot be read is left as it is. */
function changeList(change: (list: RecentProject[]) => RecentProject[]): void {
  try {
    writeStoredFile(listFile(), JSON.stringify(change(readList())))
  } catch (error) {
    console.warn('[Recent] The list was not changed:', errorText(error))
  }
}

function readList(): RecentProject[] {
  const file = [listFile(), legacyListFile()].find((candidate) => existsSync(candidate))
  const stored: unknown = file ? parseJson(readFileSync(file, 'utf8')) : []
  if (!Array.isArray(stored)) {
    if (file && setAside(file, 'recent', 'not a list')) return readList()
    throw new Error(`${file} holds no list`)
  }
  return stored.filter((entry) => typeof entry?.name === 'string' && typeof entry.path === 'string')
}

const without = (list: RecentProject[], path: string) =>
  list.filter((entry) => !isSameFolder(entry.path, path))

/** Whether letter case tells two folders apart is for the disk to say. */
function isSameFolder(path: string, other: string): boolean {
  if (path === other || path.toLowerCase() !== other.toLowerCase()) return path === other
  const inode = statOf(path)?.ino
  return inode !== undefined && inode === statOf(other)?.ino
}
