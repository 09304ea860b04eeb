/** One tab of the editor, and what its name says about how it is shown. */
import { extensionOf, getLanguageForFile } from '@larkspan/core/project/projectParser.ts'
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

export const isImage = (path: string): boolean => IMAGE_EXTENSIONS.includes(extensionOf(path))

export const isSvg = (path: string): boolean => extensionOf(path) === '.svg'

export const isMarkdown = (path: string): boolean => getLanguageForFile(path) === 'markdown'
