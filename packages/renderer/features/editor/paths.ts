/** Paths as the page compares them: it gets them with either separator and has no file system to ask. */
export { baseName } from '@larkspan/core/text/baseName.ts'

const WINDOWS_PATH = /^([a-z]:|\\\\)/i

const withSlashes = (path: string): string => path.replaceAll('\\', '/').replace(/\/+$/, '')

/** The form in which a path tells files apart: letter case counts everywhere but on Windows. */
const fileKey = (path: string): string => (WINDOWS_PATH.test(path) ? pathKey(path) : withSlashes(path))

/** Slashes only, none at the end, in lower case. */
export const pathKey = (path: string): string => withSlashes(path).toLowerCase()

/** Equal but for separators and letter case. To ask whether two paths are one file, take `isSameFile`. */
export const samePath = (a: string, b: string): boolean => pathKey(a) !== '' && pathKey(a) === pathKey(b)

export const isSameFile = (a: string, b: string): boolean => fileKey(a) === fileKey(b)

/** Whether `path` is the folder or lies below it. Nothing lies in a folder that is not known, whose path is empty. */
export const isInside = (folder: string, path: string): boolean =>
  folder !== '' && `${fileKey(path)}/`.startsWith(`${fileKey(folder)}/`)

/** The way from a folder to a path inside it, with slashes; empty when the path lies elsewhere. */
export const relativePath = (folder: string, path: string): string =>
  isInside(folder, path) ? withSlashes(path).slice(withSlashes(folder).length + 1) : ''

/** An absolute path stays; another is joined to the folder in that one's manner. Empty without a folder. */
export function resolvePath(folder: string, path: string): string {
  if (/^([a-z]:[/\\]|\/|\\\\)/i.test(path)) return path
  const parts = [folder.replace(/[/\\]+$/, ''), ...path.replace(/^\.\//, '').split(/[/\\]+/)]
  return folder && parts.join(folder.includes('\\') ? '\\' : '/')
}

/** The folder that holds a path; a drive's root keeps its separator, and what has no parent is its own. */
export function parentDir(path: string): string {
  const trimmed = path.replace(/[/\\]+$/, '')
  const cut = Math.max(trimmed.lastIndexOf('/'), trimmed.lastIndexOf('\\'))
  if (cut <= 0) return trimmed
  return trimmed.slice(0, cut === 2 && /^[a-z]:/i.test(trimmed) ? 3 : cut)
}
