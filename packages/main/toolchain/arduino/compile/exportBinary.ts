/** "Export Compiled Binary": all firmware files of a build go into the project's `build` folder, which is then shown. */
import { basename, join } from 'node:path'
import { errorText } from '@larkspan/core/result.ts'
import type { BuildName, CompileResult } from '@larkspan/core/types/build.ts'
import { ARDUINO_PLUGIN_ID } from '@larkspan/core/types/plugin.ts'
import { desktop } from '../../../base/desktop.ts'
import { sendToPage } from '../../../base/events.ts'
import { say } from '../../../base/say.ts'
import { validateProjectPath } from '../../../workspace/project/trust.ts'
import { resolveActiveToolchainInfo } from '../../detection/resolve.ts'
import { findCLI } from '../../plugins/arduinoLocation.ts'
import { discard } from '../../plugins/replaceWhole.ts'
import { BuildReport } from './BuildReport.ts'
import { buildInTurn } from './buildInTurn.ts'
import { isError } from './buildResults.ts'
import { copyFirmwareArtifacts, describeCopy } from './copyFirmwareArtifacts.ts'
import { newFirmwareFolder } from './firmwareShelf.ts'
import { type PlatformReport, prepareBoard, withBoardOptions } from './resolveTarget.ts'

const MAX_ERRORS = 3

/** Takes a board's id or its name, and installs its platform if need be. Throws with a reason for the user. */
export async function exportBinary(
  projectPath: string,
  board: string,
  build: BuildName,
  signal: AbortSignal,
): Promise<{ buildPath: string; files: string[] }> {
  if (!projectPath || !board) throw new Error(say('export.incomplete'))
  const project = validateProjectPath(projectPath)
  const { toolchain } = await resolveActiveToolchainInfo(project)
  if (toolchain && toolchain.pluginId !== ARDUINO_PLUGIN_ID)
    throw new Error(say('export.otherToolchain', { name: toolchain.name }))
  if (!findCLI()) throw new Error(say('export.noCli'))
  // An export has no progress of its own, but a download of minutes must not look like a standstill.
  const installReport: PlatformReport = {
    output: (output) => sendToPage('compile:onOutput', { ...output, ...build }),
    progress() {},
  }
  const boardId = await prepareBoard(board, installReport, signal)
  if (!boardId) throw new Error(say('build.invalidBoard', { fqbn: board }))

  const exportDir = newFirmwareFolder()
  try {
    const fqbn = withBoardOptions(boardId, projectPath)
    const { result: built } = await buildInTurn(
      { owner: 'user', givesWay: false, signal, fqbn, projectPath: project, exportDir },
      new BuildReport('compile', build, { silent: true }),
    )
    if (!built.success) throw new Error(reasonOf(built))
    const { copied, ...report } = copyFirmwareArtifacts(exportDir, project, { hasLimits: false })
    if (report.skipped.length > 0) throw new Error(describeCopy({ copied, ...report }).trim())
    desktop()
      .showInFolder(join(report.targetDir, copied[0] ?? ''))
      .catch((error) => console.warn('[Export] The folder could not be shown:', errorText(error)))
    return { buildPath: report.targetDir, files: copied }
  } finally {
    await discard(exportDir)
  }
}

function reasonOf({ errors, outputLines }: CompileResult): string {
  const lines = errors
    .filter(isError)
    .map(({ file, line, message }) => (file ? `${basename(file)}:${line}: ${message}` : message))
  const more = lines.length > MAX_ERRORS ? ['…'] : []
  return [...lines.slice(0, MAX_ERRORS), ...more].join('\n') || (outputLines.at(-1) ?? '')
}
