/** The internal service `upload`. The Arduino CLI is run directly, not through the daemon. */

import { errorText } from '@larkspan/core/result.ts'
import type { CompileResult } from '@larkspan/core/types/build.ts'
import { say } from '../../../base/say.ts'
import { type ToolArgs, type ToolContext, textArg } from '../../../base/tools/toolContext.ts'
import { withSerialPause } from '../../serial/withSerialPause.ts'
import { BuildReport } from './BuildReport.ts'
import { cancelledBuild } from './buildResults.ts'
import { countAsBuild } from './buildsUnderWay.ts'
import { nameOfBuild, prepareBoard, resolveProjectDir, withBoardOptions } from './resolveTarget.ts'
import { type UploadParams, type UploadWatcher, uploadSketch } from './uploadSketch.ts'

/** Takes `sketch_path`, `fqbn` and `port`; without them, the open project and the chosen board and port. */
export async function uploadTool(args: ToolArgs, context: ToolContext): Promise<string> {
  if (context.signal.aborted) return 'Cancelled.'
  const report = new BuildReport('upload', nameOfBuild(args, context))
  try {
    return report.finish(await countAsBuild(upload(args, context, report)))
  } catch (error) {
    return context.signal.aborted ? report.finish(cancelledBuild()) : report.refuse(errorText(error))
  }
}

async function upload(args: ToolArgs, context: ToolContext, report: BuildReport): Promise<CompileResult> {
  const { signal } = context
  const params = await readParams(args, context, report)
  report.begin(5, say('upload.started', { port: params.port }))
  const watcher: UploadWatcher = {
    signal,
    onProgress: (percent) => report.progress(percent),
    onOutput: (output) => report.output(output),
  }
  const { success, output } = await withSerialPause(
    params.port,
    () => uploadSketch(params, watcher),
    (line) => report.output({ type: 'stdout', line }),
  )
  if (!success && signal.aborted) return cancelledBuild()
  report.progress(100)
  return { success, errors: [], outputLines: output.split('\n') }
}

async function readParams(args: ToolArgs, context: ToolContext, report: BuildReport): Promise<UploadParams> {
  const board = textArg(args.fqbn) || context.scope.fqbn
  if (!board) throw new Error(say('upload.noBoard'))
  const boardId = await prepareBoard(board, report, context.signal)
  if (!boardId) throw new Error(say('upload.invalidBoard', { fqbn: board }))
  const port = textArg(args.port) || context.scope.port
  if (!port) throw new Error(say('upload.noPort'))
  const projectPath = resolveProjectDir(textArg(args.sketch_path), context)
  return { fqbn: withBoardOptions(boardId, projectPath), port, projectPath }
}
