/** Models often leave out the project's folder: where the file does lie there, they are told the path to use. */
import { join } from 'node:path'
import { isFile } from '@larkspan/system/lookAround.ts'
import { staysWithin } from '@larkspan/system/pathGuard.ts'
import type { ToolRun } from '../../../base/tools/ToolRun.ts'
import { labelOf } from './walkWorkspace.ts'

/** A line to put behind the failure, or nothing. */
export function suggestPath(written: string, { scope: { workspacePath, projectPath } }: ToolRun): string {
  const path = join(projectPath, written)
  return projectPath && staysWithin(workspacePath, path) && isFile(path)
    ? `\n当前项目中有该文件，请改用路径 "${labelOf(workspacePath, path)}"。`
    : ''
}
