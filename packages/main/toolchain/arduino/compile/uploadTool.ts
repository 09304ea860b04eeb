/** The internal service `upload`. It needs no daemon and installs no core: the Arduino CLI is run directly. */
import { errorText } from '@larkspan/core/result.ts'
import { findProjectRoot } from '@larkspan/engine/sketch/sketchPaths.ts'
import { say } from '../../../base/say.ts'
import { type ToolArgs, type ToolContext, textArg } from '../../../base/tools/toolContext.ts'
import { withSerialPause } from '../../serial/withSerialPause.ts'
import { BuildReport } from './BuildReport.ts'
import { effectiveFQBN } from './boardOptions.ts'
import { resolveFQBN, resolveProjectDir } from './resolveTarget.ts'
import { type UploadParams, uploadSketch } from './uploadSketch.ts'

/** Takes `sketch_path`, `fqbn` and `port`; without them, the open project and the chosen board and port. */
export async function uploadTool(args: ToolArgs, context: ToolContext): Promise<string> {
  if (context.signal.aborted) return 'Cancelled.'
  const report = new BuildReport('upload')
  try {
    const params = await readParams(args, context)
    report.begin(5, say('upload.started', { port: params.port }))
    const { success, output } = await withSerialPause(
      params.port,
      () => uploadSketch(params, (percent) => report.progress(percent)),
      (line) => report.output({ type: 'stdout', line }),
    )
    report.progress(100)
    return report.finish({ success, errors: [], outputLines: output.split('\n') })
  } catch (error) {
    return report.refuse(errorText(error))
  }
}

async function readParams(args: ToolArgs, context: ToolContext): Promise<UploadParams> {
  const board = textArg(args.fqbn) || context.scope.fqbn
  if (!board) throw new Error(say('upload.noBoard'))
  const boardId = await resolveFQBN(board)
  if (!boardId) throw new Error(say('upload.invalidBoard', { fqbn: board }))
  const port = textArg(args.port) || context.scope.port
  if (!port) throw new Error(say('upload.noPort'))
  const projectPath = resolveProjectDir(textArg(args.sketch_path), context)
  // A sketch folder's own options come first; else it is uploaded with the project's, as it was compiled.
  const fqbn = effectiveFQBN(effectiveFQBN(boardId, projectPath), findProjectRoot(projectPath))
  return { fqbn, port, projectPath }
}
