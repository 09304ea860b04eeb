/** Where a compiler's message points: how the place is written, and the way there. */
import type { CompileError } from '@larkspan/core/types/build.ts'
import { editorStore } from '../editor/editorStore.ts'
import { openPath } from '../editor/openPath.ts'
import { relativePath } from '../editor/paths.ts'

const ABSOLUTE_PATH = /^([a-z]:)?[\\/]/i

/** `file:line:column`, the file as seen from the project; empty for a message that names no file. */
export function placeText({ file, line, column }: CompileError): string {
  const root = editorStore.getState().project?.path
  return file && `${(root && relativePath(root, file)) || file}:${line}:${column}`
}

export function goToProblem({ file, line, column }: CompileError): void {
  const root = editorStore.getState().project?.path
  if (!file || !root) return
  const path = ABSOLUTE_PATH.test(file) ? file : `${root}/${file}`
  void openPath(path, { line: Math.max(1, line), column: Math.max(1, column) })
}
