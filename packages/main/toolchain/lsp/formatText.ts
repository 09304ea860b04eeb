/** Formats a file's own text. clangd only formats open documents, so it is shown a copy that it cannot compile. */
import { mkdirSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { Fields } from '@larkspan/core/json/jsonFields.ts'
import type { RpcMessage } from '@larkspan/core/types/lsp.ts'
import { isFile } from '@larkspan/system/lookAround.ts'
import { writeStoredFile } from '@larkspan/system/writeStoredFile.ts'
import { holdsHome } from '../../workspace/project/trust.ts'
import type { Clangd } from './Clangd.ts'
import type { ProjectDatabase } from './ProjectDatabase.ts'
import { pathToUri } from './uris.ts'

const STYLE_FILE = '.clang-format'

export function formatText(
  clangd: Clangd,
  database: ProjectDatabase,
  file: { path: string; text: string },
  options: Fields,
): Promise<RpcMessage> {
  // clangd takes the style from the document's folder upwards, and pays no heed to the options.
  const folder = dirname(file.path)
  const copy = join(hasStyle(folder) ? folder : writeStyle(database.folder, options), 'text.formatting')
  clangd.show(copy, file.text, () => ['clang', copy])
  const answer = clangd.request('textDocument/formatting', {
    textDocument: { uri: pathToUri(copy) },
    options,
  })
  clangd.close(copy)
  return answer
}

/** Its own, or that of the repository around it. One in the home folder is not about sketches. */
function hasStyle(folder: string): boolean {
  if (holdsHome(folder)) return false
  const parent = dirname(folder)
  return isFile(join(folder, STYLE_FILE)) || (parent !== folder && hasStyle(parent))
}

/** Indents and spaces, but leaves the author's line breaks alone, and the order of includes, which may matter. */
function writeStyle(parent: string, { tabSize, insertSpaces }: Fields): string {
  const folder = join(parent, 'style')
  const width = Number(tabSize) || 2
  const style = {
    BasedOnStyle: 'LLVM',
    IndentWidth: width,
    AccessModifierOffset: -width,
    TabWidth: width,
    UseTab: insertSpaces === false ? 'ForIndentation' : 'Never',
    ColumnLimit: 0,
    SortIncludes: false,
    IndentCaseLabels: true,
    AllowShortFunctionsOnASingleLine: 'Inline',
    AllowShortIfStatementsOnASingleLine: true,
    AllowShortLoopsOnASingleLine: true,
  }
  mkdirSync(folder, { recursive: true })
  writeStoredFile(join(folder, STYLE_FILE), JSON.stringify(style))
  return folder
}
