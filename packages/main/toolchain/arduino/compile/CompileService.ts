/** Builds a sketch in the Arduino CLI daemon, one build at a time, and copies its firmware into the project. */
import { errorText } from '@larkspan/core/result.ts'
import type { CompileResult } from '@larkspan/core/types/build.ts'
import { resolveSketchDir, sketchNamingError } from '@larkspan/engine/sketch/sketchPaths.ts'
import { DaemonError } from '@larkspan/grpc/DaemonError.ts'
import type { GRPCConnection } from '@larkspan/grpc/GRPCConnection.ts'
import { unlessAborted } from '@larkspan/system/unlessAborted.ts'
import { appLanguage, say } from '../../../base/say.ts'
import { BuildLog, type BuildOutput } from './BuildLog.ts'
import { cancelledBuild, failedBuild, isError, WARNING_LEVEL } from './buildResults.ts'
import { copyFirmwareArtifacts, describeCopy } from './copyFirmwareArtifacts.ts'

const BUILD_TIMEOUT_MS = 120_000
/** File times are coarse on some disks, so firmware of this build can look a little older than its start. */
const FILE_TIME_SLACK_MS = 5_000

export interface CompileParams {
  /** With the board's options. */
  fqbn: string
  projectPath: string
  /** The folder whose `build` receives the firmware. */
  artifactsRoot: string
  /** In place of the service's own check, for a folder that the page may not name. */
  validateRoot?(path: string): unknown
  signal: AbortSignal
  onProgress(percent: number): void
  onOutput(output: BuildOutput): void
}

export class CompileService {
  readonly #connection: GRPCConnection
  readonly #validateProjectPath: ((path: string) => unknown) | undefined
  readonly #endCompilers: () => Promise<void>
  #latest = new AbortController()
  #ending: Promise<void> | undefined
  /** The last build is over, and so are its compilers. */
  #lastEnded: Promise<unknown> = Promise.resolve()

  /**
   * The daemon goes on with a build whose call was cancelled, so `endCompilers` must end it by force. Without a path
   * check, which throws for a folder that may not be written to, no firmware is copied.
   */
  constructor(
    connection: GRPCConnection,
    endCompilers: () => Promise<void>,
    validateProjectPath?: (path: string) => unknown,
  ) {
    this.#connection = connection
    this.#endCompilers = endCompilers
    this.#validateProjectPath = validateProjectPath
  }

  /**
   * Builds, in place of a build that is still running, which then answers as cancelled.
   * Throws only when the daemon cannot be reached; nothing has been built or reported then.
   */
  compile(params: CompileParams): Promise<CompileResult> {
    this.#latest.abort()
    this.#latest = new AbortController()
    const cancelled = AbortSignal.any([params.signal, this.#latest.signal])
    const earlier = this.#lastEnded
    const build = this.#build(params, earlier, cancelled)
    this.#lastEnded = Promise.allSettled([earlier, build]).then(() => this.#ending)
    return build
  }

  /** Builds when no other build runs, and cancels none. When a newer one takes its place, it begins again after that. */
  async compileWhenIdle(params: CompileParams): Promise<CompileResult> {
    while (!params.signal.aborted) {
      const awaited = this.#lastEnded
      // Only the cancel rejects, and the loop looks at that.
      await unlessAborted(awaited, params.signal).catch(() => {})
      if (params.signal.aborted || awaited !== this.#lastEnded) continue
      const result = await this.compile(params)
      if (!result.cancelled) return result
    }
    return cancelledBuild()
  }

  async #build(
    params: CompileParams,
    earlier: Promise<unknown>,
    cancelled: AbortSignal,
  ): Promise<CompileResult> {
    const log = new BuildLog(params.onOutput)

    const sketchDir = resolveSketchDir(params.projectPath)
    const namingError = sketchNamingError(sketchDir, appLanguage())
    if (namingError) return log.failure(namingError)

    const startedAt = Date.now()
    let timeLimit: AbortSignal | undefined
    let buildPath = ''
    try {
      await unlessAborted(earlier, cancelled)
      await unlessAborted(this.#connection.waitForFirstInit(), cancelled)
      await unlessAborted(this.#connection.waitForInit(), cancelled)
      timeLimit = AbortSignal.timeout(BUILD_TIMEOUT_MS)
      await this.#connection.getClient().stream(
        'Compile',
        {
          instance: this.#connection.getInstance(),
          fqbn: params.fqbn,
          sketch_path: sketchDir,
          warnings: WARNING_LEVEL,
          verbose: true,
        },
        ({ out_stream, err_stream, progress, result }) => {
          if (out_stream) log.receive('stdout', out_stream)
          if (err_stream) log.receive('stderr', err_stream)
          if (progress?.percent) params.onProgress(progress.percent)
          buildPath = result?.build_path || buildPath
        },
        AbortSignal.any([cancelled, timeLimit]),
      )
    } catch (error) {
      if (timeLimit && (cancelled.aborted || timeLimit.aborted)) this.#ending = this.#endCompilers()
      if (cancelled.aborted) return cancelledBuild(log.chunks)
      if (timeLimit?.aborted) return { ...failedBuild(say('build.timedOut'), log.chunks), cancelled: false }
      if (log.chunks.length === 0 && (!(error instanceof DaemonError) || error.isDaemonGone))
        throw new DaemonError(say('build.notConnected'), true)
      return log.failure(errorText(error))
    }

    const errors = log.end()
    const success = !errors.some(isError)
    if (success && buildPath) log.add('stdout', this.#copyFirmware(buildPath, params, startedAt))
    return { success, errors, outputLines: log.chunks }
  }

  /** Answers what to tell the user; whatever happens here, the build has succeeded. */
  #copyFirmware(buildPath: string, params: CompileParams, startedAt: number): string {
    const { artifactsRoot: root, validateRoot = this.#validateProjectPath } = params
    if (!validateRoot) return `\n${say('firmware.noPathCheck')}\n`
    try {
      validateRoot(root)
    } catch {
      return `\n${say('firmware.pathRefused')}\n`
    }
    return describeCopy(
      copyFirmwareArtifacts(buildPath, root, { maxDepth: 1, sinceMs: startedAt - FILE_TIME_SLACK_MS }),
    )
  }
}
