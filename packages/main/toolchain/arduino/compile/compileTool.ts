/** The internal service `compile`: readies the daemon and the board's core, builds, and reports to the page. */
import { errorText } from '@larkspan/core/result.ts'
import type { CompileResult } from '@larkspan/core/types/build.ts'
import { findProjectRoot } from '@larkspan/engine/sketch/sketchPaths.ts'
import { DaemonError } from '@larkspan/grpc/DaemonError.ts'
import { validateWithin } from '@larkspan/system/pathGuard.ts'
import { say } from '../../../base/say.ts'
import { type ToolArgs, type ToolContext, textArg } from '../../../base/tools/toolContext.ts'
import { validateProjectPath } from '../../../workspace/project/trust.ts'
import { grpcConnection } from '../../backends/grpcConnection.ts'
import { ensureArduinoBackend, isCliOnItsWay } from '../daemon/ensureArduinoBackend.ts'
import { restartDaemon } from '../daemon/restartDaemon.ts'
import { afterCompile } from './afterCompile.ts'
import { BuildReport } from './BuildReport.ts'
import { cancelledBuild } from './buildResults.ts'
import { countAsBuild } from './buildsUnderWay.ts'
import { type CompileParams, CompileService } from './CompileService.ts'
import { nameOfBuild, prepareBoard, resolveProjectDir, withBoardOptions } from './resolveTarget.ts'

const compileService = new CompileService(grpcConnection, restartDaemon, validateProjectPath)

/** Takes `sketch_path` and `fqbn` (an id or a board's name); without them, the open project and the chosen board. */
export async function compileTool(args: ToolArgs, context: ToolContext): Promise<string> {
  if (context.signal.aborted) return 'Cancelled.'
  const report = new BuildReport('compile', nameOfBuild(args, context), { silent: context.unattended })
  try {
    return report.finish(await compileReporting(args, context, report))
  } catch (error) {
    return context.signal.aborted ? report.finish(cancelledBuild()) : report.refuse(errorText(error))
  }
}

/** One build within a report that the caller ends. Throws when it cannot begin. */
export function compileReporting(
  args: ToolArgs,
  context: ToolContext,
  report: BuildReport,
): Promise<CompileResult> {
  return countAsBuild(compile(args, context, report))
}

async function compile(args: ToolArgs, context: ToolContext, report: BuildReport): Promise<CompileResult> {
  const { signal, unattended, scope } = context
  const board = textArg(args.fqbn) || scope.fqbn
  if (!board) throw new Error(say('build.noBoard'))
  const folder = resolveProjectDir(textArg(args.sketch_path), context)
  if (isCliOnItsWay()) report.output({ type: 'stdout', line: say('arduinoCli.awaited') })
  await requireDaemon(signal)
  const boardId = await prepareBoard(board, report, signal)
  if (!boardId) throw new Error(say('build.invalidBoard', { fqbn: board }))
  const root = findProjectRoot(folder)
  const fqbn = withBoardOptions(boardId, folder)

  report.begin(0, say('build.started', { folder, fqbn }))
  const params: CompileParams = {
    fqbn,
    projectPath: folder,
    artifactsRoot: root,
    ...(unattended && { validateRoot: (path) => validateWithin(scope.workspacePath, path) }),
    signal,
    onProgress: (percent) => report.progress(percent),
    onOutput: (output) => report.output(output),
  }
  const build = () => (unattended ? compileService.compileWhenIdle(params) : compileService.compile(params))
  const result = await build().catch(async (error) => {
    if (!(error instanceof DaemonError)) throw error
    // A daemon that was dying just now still passed for alive; by now its supervisor can tell.
    await requireDaemon(signal)
    return build()
  })
  if (result.success && !unattended) afterCompile(root, { fqbn })
  return result
}

async function requireDaemon(signal: AbortSignal) {
  const backend = await ensureArduinoBackend(signal)
  if (!backend.ok) throw new Error(backend.error)
}
