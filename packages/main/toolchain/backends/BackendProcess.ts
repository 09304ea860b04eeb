/** Keeps one backend of a plugin running: starts it, watches it, relaunches it after a crash, and stops it. */
import { setTimeout as delay } from 'node:timers/promises'
import { errorText } from '@larkspan/core/result.ts'
import { cutText } from '@larkspan/core/text/cutText.ts'
import type { PluginBackend } from '@larkspan/core/types/plugin.ts'
import type { BackendState, BackendStatus } from '@larkspan/core/types/plugin-runtime.ts'
import { unlessAborted } from '@larkspan/system/unlessAborted.ts'
import { say } from '../../base/say.ts'
import { Launch, type LaunchPlan } from './Launch.ts'
import { getFreePort, getListeningPid, hasPortContract, injectPort, tcpProbe } from './ports.ts'

const DEFAULT_PORT = 50051
const DEFAULT_LAUNCH_TIMEOUT_MS = 15_000
/** The pauses between failed relaunches. They are used up over one start, however many crashes it sees. */
const RELAUNCH_DELAYS_MS = [1_000, 3_000, 10_000]
/** So that callers who ask again and again don't keep launching a program that fails. */
const CRASH_COOLDOWN_MS = 10_000
const WATCHDOG_MS = 3_000
const PROBE_TIMEOUT_MS = 1_000
const SHOWN_LOG_LINES = 50
/** A "line" is whatever the program wrote at once, and every status carries the lines to the page. */
const SHOWN_LINE_LENGTH = 2_000

export interface BackendProcessOptions {
  pluginId: string
  backendId: string
  /** As the manifest declares it. */
  def: PluginBackend
  pidfilePath: string
  /** The definition with its placeholders filled and its program found; nothing while the program is missing. */
  resolve(): Promise<PluginBackend | undefined>
  /** Fetches the plugin's missing programs, and tells whether all are there. */
  downloadDeps(): Promise<boolean>
  /** The handshake: resolves when the backend that answers is usable, and rejects when it is not. */
  onReady?(port: number | undefined): Promise<void>
  /** Releases what the handshake attached. */
  onStop?(): void
  emit(status: BackendStatus): void
  logSink(line: string): void
}

export class BackendProcess {
  readonly #options: BackendProcessOptions
  readonly #status: BackendStatus
  readonly #logs: string[] = []
  /** Lasts from a start to the stop. Aborting it makes the step under way throw before it changes anything. */
  #life = new AbortController()
  #starting?: Promise<void>
  #stopping?: Promise<void>
  /** Absent while a service that was already running is used. */
  #plan?: LaunchPlan
  #launch?: Launch
  #watchdog?: NodeJS.Timeout
  #stopCount = 0
  #restartCount = 0
  /** By a clock that nobody sets back: a backend would else be left alone for hours. */
  #failedAt = -Infinity
  #relaunchedAt = -Infinity

  constructor(options: BackendProcessOptions) {
    this.#options = options
    this.#status = { pluginId: options.pluginId, backendId: options.backendId, state: 'idle', owned: false }
  }

  getStatus(): BackendStatus {
    return { ...this.#status, logs: [...this.#logs] }
  }

  /**
   * Resolves when the backend is ready or has failed; the status tells which. A start or relaunch under way is
   * awaited, and a backend that has died unnoticed is relaunched.
   */
  async start(): Promise<void> {
    const stopsBefore = this.#stopCount
    await (this.#stopping ?? this.#relaunchIfDead())
    if (this.#stopCount !== stopsBefore) return
    if (this.#starting || this.#status.state === 'ready') return this.#starting

    const sinceFailureMs = Math.round(performance.now() - this.#failedAt)
    if (sinceFailureMs < CRASH_COOLDOWN_MS) {
      return this.#log(say('backend.coolingDown', { sinceFailureMs, cooldownMs: CRASH_COOLDOWN_MS }))
    }
    this.#life = new AbortController()
    this.#restartCount = 0
    return this.#begin('failed', (signal) => this.#adoptOrLaunch(signal))
  }

  /** Ends what was launched, with its descendants. A service that was already running is left alone. */
  async stop(): Promise<void> {
    this.#stopCount++
    if (this.#status.state === 'stopped' && !this.#starting) return
    this.#stopping ??= this.#shutDown().finally(() => (this.#stopping = undefined))
    return this.#stopping
  }

  async #shutDown(): Promise<void> {
    this.#life.abort()
    if (this.#launch) this.#setState('stopping')
    this.#options.onStop?.()
    await this.#starting
    clearInterval(this.#watchdog)
    await this.#endLaunch()
    this.#failedAt = -Infinity
    this.#setState('stopped', { port: undefined })
  }

  /** Runs the steps that make the backend ready as the start under way; what they throw is its failure. */
  #begin(failedState: 'failed' | 'crashed', steps: (signal: AbortSignal) => Promise<void>): Promise<void> {
    const { signal } = this.#life
    this.#starting = steps(signal)
      .catch((error) => {
        if (signal.aborted) return
        this.#failedAt = performance.now()
        this.#log(errorText(error))
        this.#setState(failedState, { error: errorText(error) })
      })
      .finally(() => (this.#starting = undefined))
    return this.#starting
  }

  async #adoptOrLaunch(signal: AbortSignal): Promise<void> {
    const { def, pidfilePath } = this.#options
    this.#plan = undefined
    let port = hasPortContract(def) ? (def.port ?? DEFAULT_PORT) : undefined
    if (port === 0) {
      port = await getFreePort()
      this.#log(say('backend.freePort', { port }))
    } else if (port && def.type !== 'process') {
      this.#setState('resolving')
      if (await tcpProbe(port, PROBE_TIMEOUT_MS)) return this.#adopt(port, signal)
    }
    const { command, args = [], cwd, env } = await unlessAborted(this.#findProgram(signal), signal)
    this.#plan = {
      program: command,
      args: port ? injectPort(args, port) : args,
      cwd,
      env,
      port,
      timeoutMs: def.readiness?.timeoutMs || DEFAULT_LAUNCH_TIMEOUT_MS,
      pidfilePath,
    }
    await this.#launchOnce(this.#plan, signal)
  }

  async #adopt(port: number, signal: AbortSignal): Promise<void> {
    const pid = await getListeningPid(port)
    await this.#shakeHands(port, 'backend.portTaken', signal)
    this.#log(say('backend.adopted', { port }))
    this.#becomeReady({ port, pid, owned: false })
  }

  async #findProgram(signal: AbortSignal): Promise<PluginBackend> {
    const { resolve, downloadDeps } = this.#options
    const found = await resolve()
    if (found) return found
    signal.throwIfAborted()
    this.#log(say('backend.downloading'))
    this.#setState('downloading')
    if (!(await downloadDeps().catch(() => false))) throw new Error(say('backend.downloadFailed'))
    const downloaded = await resolve()
    if (!downloaded) throw new Error(say('backend.programMissing'))
    return downloaded
  }

  async #launchOnce(plan: LaunchPlan, signal: AbortSignal): Promise<void> {
    const { port } = plan
    // Whoever listens before the program has started is not its daemon, and must never be killed as such.
    const isPortFree = port !== undefined && !(await tcpProbe(port, PROBE_TIMEOUT_MS))
    signal.throwIfAborted()
    const launch = new Launch(plan, { log: (line) => this.#log(line), onExit: (code) => this.#onExit(code) })
    this.#launch = launch
    // The declared arguments: filled in, they may hold a password from the plugin's settings.
    this.#log(`spawn: ${plan.program} ${(this.#options.def.args ?? []).join(' ')} (pid ${launch.pid})`)
    this.#setState('starting', { pid: launch.pid })
    const settled = new AbortController()
    const attempt = AbortSignal.any([signal, settled.signal])
    try {
      await launch.waitUntilUp(signal)
      const claim = isPortFree ? launch.claimListener(port) : undefined
      const failure = port ? 'backend.handshakeFailed' : 'backend.readyCallbackFailed'
      // A handshake keeps trying for minutes; nobody is to wait that long for a daemon that is dead.
      await Promise.race([this.#shakeHands(port, failure, attempt), launch.failWhenDown(attempt)]).finally(
        () => claim,
      )
      signal.throwIfAborted()
    } catch (error) {
      settled.abort()
      await this.#endLaunch()
      throw error
    }
    settled.abort()
    const pid = String(launch.pid)
    this.#log(port ? say('backend.daemonReady', { port, pid }) : say('backend.processReady', { pid }))
    this.#becomeReady({ port, pid: launch.pid, owned: true })
  }

  async #shakeHands(
    port: number | undefined,
    failure: 'backend.portTaken' | 'backend.handshakeFailed' | 'backend.readyCallbackFailed',
    signal: AbortSignal,
  ): Promise<void> {
    const { onReady, onStop } = this.#options
    signal.throwIfAborted()
    try {
      if (onReady) await unlessAborted(onReady(port), signal)
    } catch (error) {
      onStop?.()
      throw new Error(say(failure, { port: String(port), message: errorText(error) }))
    }
  }

  #becomeReady(serving: Pick<BackendStatus, 'port' | 'pid' | 'owned'>): void {
    this.#watchdog = setInterval(() => void this.#relaunchIfDead(), WATCHDOG_MS).unref()
    this.#setState('ready', { ...serving, startedAt: Date.now() })
  }

  #onExit(code: number | null): void {
    this.#status.error = say('backend.exited', { code: String(code) })
    // A program that dies as soon as it is ready is left to the watchdog, or it would be launched without pause.
    if (performance.now() - this.#relaunchedAt > WATCHDOG_MS) void this.#relaunchIfDead()
  }

  async #relaunchIfDead(): Promise<void> {
    const { port, startedAt } = this.#status
    const isStillReady = () => this.#status.state === 'ready' && this.#status.startedAt === startedAt
    if (!isStillReady()) return
    const isAlive = port ? await tcpProbe(port, PROBE_TIMEOUT_MS) : this.#launch?.isRunning
    if (isAlive || !isStillReady() || this.#life.signal.aborted) return

    this.#log(say(port ? 'backend.portClosed' : 'backend.processGone'))
    clearInterval(this.#watchdog)
    this.#relaunchedAt = performance.now()
    this.#options.onStop?.()
    this.#setState('starting')
    const plan = this.#plan
    if (plan) void this.#begin('crashed', (signal) => this.#relaunch(plan, signal))
    else void this.#begin('failed', (signal) => this.#adoptOrLaunch(signal))
  }

  async #relaunch(plan: LaunchPlan, signal: AbortSignal): Promise<void> {
    await this.#endLaunch()
    for (;;) {
      try {
        return await this.#launchOnce(plan, signal)
      } catch (error) {
        const delayMs = RELAUNCH_DELAYS_MS[this.#restartCount]
        if (signal.aborted || delayMs === undefined) throw error
        const notice = { n: ++this.#restartCount, total: RELAUNCH_DELAYS_MS.length, delayMs }
        this.#log(errorText(error))
        this.#log(say('backend.relaunchDelay', { delayMs }))
        this.#setState('starting', { error: say('backend.relaunching', notice) })
        await delay(delayMs, undefined, { signal })
      }
    }
  }

  async #endLaunch(): Promise<void> {
    await this.#launch?.end()
    this.#launch = undefined
  }

  #setState(state: BackendState, changes: Partial<BackendStatus> = {}): void {
    Object.assign(this.#status, changes, { state })
    this.#options.emit(this.getStatus())
  }

  #log(line: string): void {
    if (this.#logs.push(cutText(line, SHOWN_LINE_LENGTH)) > SHOWN_LOG_LINES) this.#logs.shift()
    this.#options.logSink(line)
  }
}
