/** The tool calls that the user makes in the workbench. */

import type { BuildName } from '@larkspan/core/types/build.ts'
import { asBuild } from '../../base/tools/namedBuilds.ts'
import type { ToolContext, ToolScope } from '../../base/tools/toolContext.ts'
import { getCurrentProjectPath, getCurrentWorkspacePath } from '../../workspace/project/trust.ts'

const scope: ToolScope = {
  get workspacePath() {
    return getCurrentWorkspacePath()
  },
  get projectPath() {
    return getCurrentProjectPath()
  },
  fqbn: '',
  port: '',
}

const end = new AbortController()

/** Gives the call its context. It may be a build: of the open project, unless the page names another. */
export function callFromWorkbench<T>(
  call: (context: ToolContext) => Promise<T>,
  { buildId, projectPath = scope.projectPath }: Partial<BuildName> = {},
): Promise<T> {
  return asBuild({ buildId, projectPath }, (build, cancelled) =>
    call({ scope, trusted: true, build, signal: AbortSignal.any([end.signal, cancelled]) }),
  )
}

/** For the program's end, so that no command line outlives it. */
export const endAllCalls = (): void => end.abort()
