/** One build at its turn: what a compile, an upload and an export have in common. */
import type { CompileResult } from '@larkspan/core/types/build.ts'
import { findProjectRoot, resolveSketchDir } from '@larkspan/engine/sketch/sketchPaths.ts'
import { DaemonError } from '@larkspan/grpc/DaemonError.ts'
import { sendToPage } from '../../../base/events.ts'
import { say } from '../../../base/say.ts'
import type { ToolContext } from '../../../base/tools/toolContext.ts'
import { mayStart, mayStartUnattended, notYetAllowed } from '../../../workspace/consent/mayStart.ts'
import { validateProjectPath } from '../../../workspace/project/trust.ts'
import { grpcConnection } from '../../backends/grpcConnection.ts'
import { ensureArduinoBackend } from '../daemon/ensureArduinoBackend.ts'
import { restartDaemon } from '../daemon/restartDaemon.ts'
import { afterCompile } from './afterCompile.ts'
import type { BuildReport } from './BuildReport.ts'
import { dropBoardOption, withoutOption } from './boardOptions.ts'
import { type BuildOwner, holdQueue, inTurn } from './buildQueue.ts'
import { cancelledBuild } from './buildResults.ts'
import { type CompileParams, CompileService } from './CompileService.ts'
import { flagsBrought } from './flagsBrought.ts'

interface BuildRequest
  extends Pick<
    CompileParams,
    'fqbn' | 'projectPath' | 'realProjectPath' | 'exportDir' | 'validateRoot' | 'signal'
  > {
  owner: BuildOwner
  /** False for a build that the user's next one must not end. */
  givesWay?: boolean
}

const compileService = new CompileService(grpcConnection, () => holdQueue(restartDaemon()), {
  validateProjectPath,
})

const REFUSED_OPTION = /invalid (?:value '.*' for )?option '([^']+)'/

export const ownerOf = ({ trusted, unattended }: ToolContext): BuildOwner =>
  trusted ? 'user' : unattended ? 'unattended' : 'agent'

/** Before what a line of the output says was begun; nothing for the user's own. */
export const nameOfAgent = (owner: BuildOwner): string => (owner === 'user' ? '' : 'AI Agent: ')

interface Build {
  result: CompileResult
  /** What it was built for: an option that the board's core refuses, as a newer version may lack one, is dropped for good. */
  fqbn: string
}

/** While it waits, it tells nothing. Throws when the daemon cannot be had. */
export async function buildInTurn(request: BuildRequest, report: BuildReport): Promise<Build> {
  const { fqbn, projectPath } = request
  await requireConsent(request)
  const result = await buildUndisturbed(request, report)
  const name = REFUSED_OPTION.exec(result.errors[0]?.message ?? '')?.[1]
  const projectRoot = findProjectRoot(projectPath)
  const dropped = [projectPath, projectRoot].filter((folder) => name && dropBoardOption(folder, fqbn, name))
  if (!name || dropped.length === 0) {
    const hasVerdict = !result.cancelled && !result.obstacle
    if (hasVerdict && request.owner !== 'unattended')
      afterCompile(projectRoot, { fqbn, success: result.success })
    return { result, fqbn }
  }
  sendToPage('ai:boardOptionChanged', { name, value: '', projectPath: projectRoot })
  report.output({ type: 'stdout', line: say('build.optionDropped', { name }) })
  return buildInTurn({ ...request, fqbn: withoutOption(fqbn, name) }, report)
}

/** Throws where the user does not allow what the sketch and its libraries would have the compiler do. */
async function requireConsent({ projectPath, realProjectPath, owner, signal }: BuildRequest): Promise<void> {
  const sketchDir = resolveSketchDir(projectPath)
  const original = realProjectPath && resolveSketchDir(realProjectPath)
  for (const brought of await flagsBrought(sketchDir, original)) {
    const isAllowed = owner === 'unattended' ? mayStartUnattended(brought) : await mayStart(brought, signal)
    signal.throwIfAborted()
    if (!isAllowed) throw new Error(say('build.flagsRefused', { flags: notYetAllowed(brought).join('\n') }))
  }
}

async function buildUndisturbed(request: BuildRequest, report: BuildReport): Promise<CompileResult> {
  const { owner, signal, givesWay = true } = request
  for (;;) {
    const build = (ended: AbortSignal) =>
      buildNow({ ...request, signal: ended }, report).catch((error) => {
        if (ended.aborted) return cancelledBuild()
        throw error
      })
    const result = (await inTurn({ owner, signal, givesWay }, build)) ?? cancelledBuild()
    // One of the user's has taken its place, and it begins again after that.
    if (!result.cancelled || owner === 'user' || signal.aborted) return result
  }
}

async function buildNow(request: BuildRequest, report: BuildReport): Promise<CompileResult> {
  const { projectPath, fqbn, signal, owner } = request
  if (!grpcConnection.isConnected()) await requireDaemon(signal)
  report.begin(0, say('build.started', { by: nameOfAgent(owner), folder: projectPath, fqbn }))
  const build = () =>
    compileService.compile({
      ...request,
      artifactsRoot: findProjectRoot(projectPath),
      onProgress: (percent) => report.progress(percent),
      onOutput: (output) => report.output(output),
    })
  return build().catch(async (error) => {
    if (!(error instanceof DaemonError)) throw error
    // A daemon that was dying just now still passed for alive; by now its supervisor can tell.
    await requireDaemon(signal)
    return build()
  })
}

export async function requireDaemon(signal: AbortSignal): Promise<void> {
  const backend = await ensureArduinoBackend(signal)
  if (!backend.ok) throw new Error(backend.error)
}
