/** The sources that builds have complained of. The page may read these although they lie outside the workspace. */
import type { CompileError } from '@larkspan/core/types/build.ts'
import { textOf } from '@larkspan/system/lookAround.ts'
import { isSource } from '../isSource.ts'

const named = new Set<string>()

export function noteNamedSources(errors: CompileError[]): void {
  for (const { file } of errors) named.add(file)
}

export const readNamedSource = (path: string): string | null =>
  named.has(path) && isSource(path) ? (textOf(path) ?? null) : null
