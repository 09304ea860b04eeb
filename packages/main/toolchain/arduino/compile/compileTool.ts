/** The internal service `compile`: readies the board's core, builds, and reports to the page. */
import { join, relative } from 'node:path'
import type { CompileResult } from '@larkspan/core/types/build.ts'
import { validateWithin } from '@larkspan/system/pathGuard.ts'
import { say } from '../../../base/say.ts'
import {
  type MethodAnswer,
  type ToolArgs,
  type ToolContext,
  textArg,
} from '../../../base/tools/toolContext.ts'
import { isCliOnItsWay } from '../daemon/ensureArduinoBackend.ts'
import { BuildReport } from './BuildReport.ts'
import { buildInTurn, ownerOf, requireDaemon } from './buildInTurn.ts'
import { cancelledBuild, MissingBoard, refusedBuild } from './buildResults.ts'
import { newFirmwareFolder, setAside } from './firmwareShelf.ts'
import { nameOfBuild, prepareBoard, resolveProjectDir, withBoardOptions } from './resolveTarget.ts'

/**
 * Takes `sketch_path` and `fqbn` (an id or a board's name); without them, the open project and the chosen board. The
 * page adds `forUpload` where its upload of just this firmware follows.
 */
export async function compileTool(args: ToolArgs, context: ToolContext): Promise<MethodAnswer> {
  if (context.signal.aborted) return 'Cancelled.'
  const report = new BuildReport('compile', nameOfBuild(args, context), { silent: context.unattended })
  return report.finish(await compileReporting(args, context, report))
}

/** One build within a report that the caller ends. Never throws. */
export const compileReporting = (
  args: ToolArgs,
  context: ToolContext,
  report: BuildReport,
): Promise<CompileResult> =>
  compile(args, context, report).catch((error) =>
    context.signal.aborted ? cancelledBuild() : refusedBuild(error),
  )

async function compile(args: ToolArgs, context: ToolContext, report: BuildReport): Promise<CompileResult> {
  const { signal, unattended, scope, trusted, build, realProjectPath } = context
  const board = textArg(args.fqbn) || scope.fqbn
  if (!board) throw new MissingBoard(say('build.noBoard'))
  const projectPath = resolveProjectDir(textArg(args.sketch_path), context)
  if (isCliOnItsWay()) report.output({ type: 'stdout', line: say('arduinoCli.awaited') })
  await requireDaemon(signal)
  const boardId = await prepareBoard(board, report, signal)
  if (!boardId) throw new MissingBoard(say('build.invalidBoard', { fqbn: board }))

  // The upload is a second request of the page, and others may build the same sketch between the two.
  const exportDir = trusted && args.forUpload ? newFirmwareFolder() : undefined
  const validateRoot = (path: string) => validateWithin(scope.workspacePath, path)
  const owner = ownerOf(context)
  const { result, fqbn } = await buildInTurn(
    {
      owner,
      signal,
      fqbn: withBoardOptions(boardId, projectPath),
      projectPath,
      realProjectPath: realProjectPath && join(realProjectPath, relative(scope.projectPath, projectPath)),
      exportDir,
      ...(unattended && { validateRoot }),
    },
    report,
  )
  if (result.success && exportDir) setAside(build.buildId, { fqbn, projectPath, folder: exportDir })
  return result
}
