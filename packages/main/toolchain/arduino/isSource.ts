import { realpathSync } from 'node:fs'
import { isCppFile, isInoFile } from '@larkspan/core/project/projectParser.ts'
import { isFile } from '@larkspan/system/lookAround.ts'

/** `#include "/any/file"` makes any file a definition, so the real name must be a source's, or a standard header's. */
export function isSource(path: string): boolean {
  const real = isFile(path) ? realpathSync(path) : ''
  return isInoFile(real) || isCppFile(real) || /[/\\]include[/\\]c\+\+[/\\]/.test(real)
}
