/**
 * Models often leave out the project's folder, or name it where it is the workspace itself, as in scheduled tasks. Where
 * the file does lie there, they are told the path to use.
 */
import { dirname, join } from 'node:path'
import { isFile } from '@larkspan/system/lookAround.ts'
import { staysWithin } from '@larkspan/system/pathGuard.ts'
import { say } from '../../../base/say.ts'
import type { ToolRun } from '../../../base/tools/ToolRun.ts'
import { labelOf } from './walkWorkspace.ts'

/** A line to put behind the failure, or nothing. */
export function suggestPath(written: string, { scope: { workspacePath, projectPath } }: ToolRun): string {
  const path = [projectPath || workspacePath, dirname(workspacePath)]
    .map((folder) => join(folder, written))
    .find((path) => staysWithin(workspacePath, path) && isFile(path))
  return path ? `\n${say('suggestPath.tryThis', { path: labelOf(workspacePath, path) })}` : ''
}
