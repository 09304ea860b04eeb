/** A project's files in one line: how many lie in which folder, and those that a reader would open first. */
import type { ProjectFileEntry } from '@larkspan/core/types/project.ts'

const MAX_KEY_FILES = 15
/** Every request carries the list: thousands would fill the model's window. */
const MAX_FOLDERS = 200
const DEEPEST = 20
const BY_IMPORTANCE = [
  /\.ino$/i,
  /^main\.(?:py|cpp|c|ts|rs)$/i,
  /^readme(?:\.md)?$/i,
  /^(?:package\.json|cargo\.toml|pyproject\.toml|requirements\.txt)$/i,
  /\.h(?:pp)?$/i,
  /^/,
]
const byName = new Intl.Collator().compare

/** With slashes, and on one line: a name that begins a new one would pass for the system's own words. */
export const toPromptPath = (path: string): string =>
  path.replaceAll('\\', '/').replace(/[\r\n\u2028\u2029]+/g, ' ')

export function summarizeProjectFiles(files: Pick<ProjectFileEntry, 'name' | 'relativePath'>[]): string {
  if (files.length === 0) return '(empty project)'
  const ranked = files.map(({ name, relativePath }) => ({
    name,
    path: toPromptPath(relativePath),
    rank: BY_IMPORTANCE.findIndex((pattern) => pattern.test(name)),
  }))
  const folders = [...foldersOf(ranked.map(({ path }) => path))]
    .sort(([one], [other]) => byName(one, other))
    .map(([folder, inside]) => `${folder}/ (${inside.length})`)
  const keyFiles = ranked
    .sort((one, other) => one.rank - other.rank || byName(one.name, other.name))
    .slice(0, MAX_KEY_FILES)
    .map(({ path }) => path)
  const others = files.length > MAX_KEY_FILES ? ` … 及另外 ${files.length - MAX_KEY_FILES} 个文件` : ''
  return `${files.length} files · dirs: ${folders.join(', ')} · key: ${keyFiles.join(', ')}${others}。用 list_files / search_files 探索全量文件结构与内容，不要假设不存在的文件。`
}

/** The files of each folder. Where there are too many folders, the deepest count as part of those above them. */
function foldersOf(paths: string[], depth = DEEPEST): Map<string, string[]> {
  const folders = Map.groupBy(paths, (path) => path.split('/').slice(0, -1).slice(0, depth).join('/') || '.')
  return folders.size > MAX_FOLDERS ? foldersOf(paths, depth - 1) : folders
}
