/**
 * Models often leave out the project's folder, or name it where it is the workspace itself, as in scheduled tasks. Where
 * the file does lie there, they are told the path to use.
 */
import { dirname, join } from 'node:path'
import { isFile, isThere } from '@larkspan/system/lookAround.ts'
import { staysWithin } from '@larkspan/system/pathGuard.ts'
import { say } from '../../../base/say.ts'
import type { ToolRun } from '../../../base/tools/ToolRun.ts'
import { readablePath } from './readablePath.ts'
import { labelOf } from './walkWorkspace.ts'

/** A line to put behind the failure, or nothing. */
export function suggestPath(
  written: string,
  { scope: { workspacePath, projectPath } }: ToolRun,
  isMeant = isFile,
): string {
  const path = [projectPath || workspacePath, dirname(workspacePath)]
    .map((folder) => join(folder, written))
    .find((path) => staysWithin(workspacePath, path) && isMeant(path))
  return path ? `\n${say('suggestPath.tryThis', { path: labelOf(workspacePath, path) })}` : ''
}

/** For a search without a result: a line that tells why, when it was to look in something that is not there. */
export function explainMissing(written: string, run: ToolRun): string {
  if (isThere(readablePath(written, run))) return ''
  return `\n${say('delete.notFound', { path: written })}${suggestPath(written, run, isThere)}`
}
