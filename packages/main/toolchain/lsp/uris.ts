/** Editor and clangd spell one file's URI differently (escapes, drive letters), so the bridge thinks in paths. */
import { resolve } from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'
import { fieldsOf, firstText } from '@larkspan/core/json/jsonFields.ts'

export const pathToUri = (path: string): string => pathToFileURL(path).href

/** The resolved path, with the drive letter in upper case. */
export const normalPath = (path: string): string =>
  resolve(path).replace(/^[a-z]:/, (drive) => drive.toUpperCase())

/** The path of a `file:` URI; any other text comes back as it is. */
export function uriToPath(uri: string): string {
  if (!uri.startsWith('file:')) return uri
  try {
    return normalPath(fileURLToPath(uri))
  } catch {
    return normalPath(uri.replace(/^file:\/\//, '')) // A path that was glued to "file://" without escaping.
  }
}

/** The URI in the `textDocument` of a message's parameters, or the empty text. */
export const documentUriOf = (params: unknown): string =>
  firstText(fieldsOf(fieldsOf(params).textDocument).uri)
