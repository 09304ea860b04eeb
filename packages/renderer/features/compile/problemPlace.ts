/** Where a compiler's message points: how the place is written, and the way there. */

import type { CompileError } from '@larkspan/core/types/build.ts'
import { bridge } from '../../base/bridge.ts'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { editorStore, findTab } from '../editor/editorStore.ts'
import { jumpTo, openPath } from '../editor/openPath.ts'
import { isInside, relativePath } from '../editor/paths.ts'

const ABSOLUTE_PATH = /^([a-z]:)?[\\/]/i

/** `file:line:column`, the file as seen from the project; empty for a message that names no file. */
export function placeText({ file, line, column }: CompileError): string {
  const root = editorStore.getState().project?.path
  return file && `${(root && relativePath(root, file)) || file}:${line}:${column}`
}

/** A source of a board's core or of a library opens read-only, as after "go to definition". */
export async function goToProblem({ file, line, column }: CompileError): Promise<void> {
  const root = editorStore.getState().project?.path
  if (!file || !root) return
  const path = ABSOLUTE_PATH.test(file) ? file : `${root}/${file}`
  const foreign = isInside(root, path) ? null : await bridge.compile.readSource(path).catch(ignoreFailure)
  if (typeof foreign === 'string') editorStore.getState().openFile(path, foreign, { readOnly: true })
  else if (!(await openPath(path))) return
  const text = findTab(path)?.content.split('\n')[line - 1] ?? ''
  jumpTo({ line: Math.max(1, line), column: columnOfByte(text, Math.max(1, column)) })
}

/** GCC counts bytes, the editor characters. */
function columnOfByte(text: string, column: number): number {
  const before = new TextEncoder().encode(text).subarray(0, column - 1)
  return new TextDecoder().decode(before).length + 1
}
