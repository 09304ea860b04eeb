/** One tab of the editor, and what its name says about how it is shown. */
import { extensionOf, getLanguageForFile } from '@larkspan/core/project/projectParser.ts'
import { fnv1a } from '@larkspan/core/text/fnv1a.ts'
import { normalizeNewlines } from '@larkspan/core/text/normalizeNewlines.ts'
import { baseName } from './paths.ts'

export interface OpenFile {
  /** The file's path as it was opened. */
  id: string
  filePath: string
  fileName: string
  language: string
  content: string
  /** The text last loaded or saved; absent when the file has gone from the disk. */
  savedContent: string | undefined
  dirty: boolean
  /** A header of a board's core or of a library, reached through "go to definition". */
  readOnly?: boolean
  /** What others have written into the file and the edited tab has taken in. Undo can take it out again. */
  merges?: Merge[]
  /** The user has been told of a merge since the last save. */
  isMergeTold?: boolean
}

/** Fingerprints of three texts: the tab's own before and after, and the one then on disk. */
export interface Merge {
  before: string
  after: string
  diskText: string
}

const IMAGE_EXTENSIONS = ['.png', '.jpg', '.jpeg', '.gif', '.bmp', '.webp', '.ico']

export const namesOf = (path: string) => ({
  id: path,
  filePath: path,
  fileName: baseName(path),
  language: getLanguageForFile(path),
})

export const textsOf = (content: string, savedContent: string | undefined) => ({
  content,
  savedContent,
  dirty: content !== savedContent,
})

/** The same for any line ends. */
export const fingerprint = (text: string): string => fnv1a(normalizeNewlines(text))

export const isImage = (path: string): boolean => IMAGE_EXTENSIONS.includes(extensionOf(path))

export const isSvg = (path: string): boolean => extensionOf(path) === '.svg'

export const isMarkdown = (path: string): boolean => getLanguageForFile(path) === 'markdown'
