import { basename } from 'node:path'
import type { CompileError } from '@larkspan/core/types/build.ts'
import { textOf } from '@larkspan/system/lookAround.ts'
import { resolveProjectFile } from './resolveProjectFile.ts'

const MAX_LINES = 10
/** Others lead through macros and includes. */
const POINTS_AT_DECLARATION = /declar|candidate:|initializing/

/** The lines of the project's declaration that a compiler's note points at, with the names of its parameters. */
export function declarationAt(
  { file, line, message }: CompileError,
  projectFolder: string,
  workspacePath: string,
): string {
  const path = resolveProjectFile(file, projectFolder, workspacePath)
  if (!path || basename(path) !== basename(file) || !POINTS_AT_DECLARATION.test(message)) return ''
  const lines = (textOf(path) ?? '').split('\n').slice(line - 1, line - 1 + MAX_LINES)
  const length = lines.findIndex((text) => /[;{]/.test(text)) + 1
  return lines.slice(0, length).reduce((text, next) => `${text}\n  ${next.trim()}`, '')
}
