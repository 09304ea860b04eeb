/** The sources that the last build's messages name. The page may read these although they lie outside the workspace. */
import type { CompileError } from '@larkspan/core/types/build.ts'
import { textOf } from '@larkspan/system/lookAround.ts'
import { isSource } from '../isSource.ts'

let named = new Set<string>()

export function noteNamedSources(errors: CompileError[]): void {
  named = new Set(errors.map(({ file }) => file))
}

export const readNamedSource = (path: string): string | null =>
  named.has(path) && isSource(path) ? (textOf(path) ?? null) : null
