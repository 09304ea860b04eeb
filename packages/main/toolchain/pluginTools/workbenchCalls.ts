/** The context of the tool calls that the user makes in the workbench, and the one Cancel that ends them. */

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

let runs = new AbortController()
const queries = new AbortController()

/** For a capability or a command: Cancel ends it. */
export const runContext = (): ToolContext => ({ scope, trusted: true, signal: runs.signal })

/** For filling the device panel, which a cancelled build must not leave empty. */
export const queryContext = (): ToolContext => ({ scope, trusted: true, signal: queries.signal })

/** Ends the runs under way; those that start later know nothing of it. */
export function cancelRuns(): void {
  runs.abort()
  runs = new AbortController()
}

/** For the program's end, so that no command line outlives it. */
export function endAllCalls(): void {
  runs.abort()
  queries.abort()
}
