/** The internal service `upload`: writes what the same build has compiled, or else compiles first. */

import type { CompileResult } from '@larkspan/core/types/build.ts'
import { say } from '../../../base/say.ts'
import {
  type MethodAnswer,
  type ToolArgs,
  type ToolContext,
  textArg,
} from '../../../base/tools/toolContext.ts'
import { discard } from '../../plugins/replaceWhole.ts'
import { serialLogService } from '../../serial/SerialLogService.ts'
import { withSerialPause } from '../../serial/withSerialPause.ts'
import { BuildReport } from './BuildReport.ts'
import { buildInTurn, nameOfAgent, ownerOf } from './buildInTurn.ts'
import { type BuildOwner, inTurn } from './buildQueue.ts'
import { cancelledBuild, MissingBoard, refusedBuild } from './buildResults.ts'
import { newFirmwareFolder, takeFirmware } from './firmwareShelf.ts'
import { nameOfBuild, prepareBoard, resolveProjectDir, withBoardOptions } from './resolveTarget.ts'
import { uploadFirmware } from './uploadFirmware.ts'

interface UploadTarget {
  /** With the board's options. */
  fqbn: string
  port: string
  projectPath: string
}

/** Takes `sketch_path`, `fqbn` and `port`; without them, the open project and the chosen board and port. */
export async function uploadTool(args: ToolArgs, context: ToolContext): Promise<MethodAnswer> {
  if (context.signal.aborted) return 'Cancelled.'
  const report = new BuildReport('upload', nameOfBuild(args, context))
  const result = await upload(args, context, report).catch((error) =>
    context.signal.aborted ? cancelledBuild() : refusedBuild(error),
  )
  return report.finish(result)
}

async function upload(args: ToolArgs, context: ToolContext, report: BuildReport): Promise<CompileResult> {
  report.step = 'compile'
  const target = await readTarget(args, context, report)
  const { signal, build } = context
  const owner = ownerOf(context)
  const setAside = await takeFirmware(build.buildId, target)
  const folder = setAside ?? newFirmwareFolder()
  try {
    if (!setAside) {
      const { result, fqbn } = await buildInTurn({ ...target, owner, signal, exportDir: folder }, report)
      if (!result.success) return result
      target.fqbn = fqbn
    }
    report.step = 'upload'
    const write = () => writeToBoard(target, folder, owner, signal, report)
    return (await inTurn({ owner, signal }, write)) ?? cancelledBuild()
  } finally {
    await discard(folder)
  }
}

async function writeToBoard(
  { port, fqbn, projectPath }: UploadTarget,
  folder: string,
  owner: BuildOwner,
  signal: AbortSignal,
  report: BuildReport,
): Promise<CompileResult> {
  report.begin(5, say('upload.started', { by: nameOfAgent(owner), port }))
  const watcher = {
    signal,
    onProgress: (percent: number) => report.progress(percent),
    onLine: (line: string) => report.output({ type: 'stdout', line: `${line}\n` }),
  }
  const result = await withSerialPause(
    port,
    () => uploadFirmware({ fqbn, port, projectPath, folder }, watcher),
    (line) => report.output({ type: 'stdout', line }),
  )
  if (result.success) serialLogService.noteUpload(port)
  if (!result.cancelled) report.progress(100)
  return result
}

async function readTarget(args: ToolArgs, context: ToolContext, report: BuildReport): Promise<UploadTarget> {
  const board = textArg(args.fqbn) || context.scope.fqbn
  if (!board) throw new MissingBoard(say('upload.noBoard'))
  const boardId = await prepareBoard(board, report, context.signal)
  if (!boardId) throw new MissingBoard(say('upload.invalidBoard', { fqbn: board }))
  const port = textArg(args.port) || context.scope.port
  if (!port) throw new Error(say('upload.noPort'))
  const projectPath = resolveProjectDir(textArg(args.sketch_path), context)
  return { fqbn: withBoardOptions(boardId, projectPath), port, projectPath }
}
