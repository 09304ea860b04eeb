/** For tests: a fresh user with a workspace, and the executor of a turn that is running in it. */
import { randomUUID } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { FileChangeTracker } from '@larkspan/engine/changes/FileChangeTracker.ts'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import type { ToolRunOptions } from '../../../base/tools/ToolRun.ts'
import { readAnswer } from '../../../base/tools/testing/readAnswer.ts'
import type { ToolArgs } from '../../../base/tools/toolContext.ts'
import { freshProfile } from '../../../toolchain/plugins/testing/freshProfile.ts'
import { createExecuteTool } from '../createExecuteTool.ts'

/** `call` gives the text that the model would read. */
export function toolsAt(
  files: Record<string, string | Uint8Array> = {},
  overrides: Partial<ToolRunOptions> = {},
) {
  const { sent } = freshProfile()
  const workspace = tempFolder(files)
  // No project and no board: a test that needs them passes a whole `scope` in `overrides`.
  const scope = { workspacePath: workspace, projectPath: '', fqbn: '', port: '' }
  const [stop, tracker] = [new AbortController(), new FileChangeTracker()]
  // Overrides come last and replace entire entries. A `scope` given there is not merged with the
  // one above, so it must name its own workspace.
  const options = { scope, signal: stop.signal, tracker, sessionId: randomUUID(), ...overrides }
  const execute = createExecuteTool(options)
  // Takes the id from `options`, so that an overridden session id is also the one whose changes
  // are tracked.
  tracker.startTurn({ sessionId: options.sessionId })

  const at = (path: string) => join(workspace, path)
  let turn = 0
  // The default is evaluated for each call that passes no event, so these count as turns 1, 2, 3.
  // A call with its own event leaves the counter alone.
  const call = async (name: string, args: ToolArgs = {}, event = { turn: ++turn }) =>
    readAnswer(name, await execute(name, args, event))
  return {
    workspace,
    at,
    call,
    execute,
    options,
    stop,
    tracker,
    sent,
    read: (path: string) => readFileSync(at(path), 'utf8'),
  }
}
