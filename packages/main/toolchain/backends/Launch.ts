/** One run of a backend's program, from its start to the end of everything that it started. */
import type { ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { setTimeout as delay } from 'node:timers/promises'
import { compilerEnv } from '@larkspan/system/compilerTemp.ts'
import { OutputDecoder } from '@larkspan/system/decodeOutput.ts'
import { removePidfile, writePidfile } from '@larkspan/system/pidfiles.ts'
import { isAlive } from '@larkspan/system/processes.ts'
import { closeProcessTree, signalGroup } from '@larkspan/system/processTree.ts'
import { startProgram, writerOf } from '@larkspan/system/startProgram.ts'
import { say } from '../../base/say.ts'
import { getListeningPid, tcpProbe } from './ports.ts'

const READINESS_POLL_MS = 100
const PROBE_TIMEOUT_MS = 800
/** A program without a port counts as running once it has lived this long. */
const MIN_ALIVE_MS = 1_500
/** A launcher may end and leave its daemon to open the port; this is how long the daemon has. */
const HANDOVER_MS = 3_000
/** For compilers to remove their temporary files. */
const GRACE_MS = 1_000
/** A program that prints so much at a time has to wait before it is heard again, or its log would take all of the core's time. */
const FLOOD_BYTES = 32 * 1024
const FLOOD_PAUSE_MS = 50

export interface LaunchPlan {
  program: string
  args: string[]
  cwd?: string
  env?: Record<string, string>
  /** Absent for a backend that serves none. */
  port?: number
  timeoutMs: number
  pidfilePath: string
}

export interface LaunchListener {
  log(line: string): void
  /** The program ended without being told to. */
  onExit(code: number | null): void
}

export class Launch {
  readonly #plan: LaunchPlan
  readonly #child: ChildProcess
  readonly #spawnedAt = performance.now()
  #spawnError?: Error
  #exitedAt?: number
  #isEnded = false
  /** The process that listens on the port: the program itself, or a daemon that it started. */
  #daemonPid?: number

  constructor(plan: LaunchPlan, { log, onExit }: LaunchListener) {
    this.#plan = plan
    const child = startProgram(plan.program, plan.args, {
      cwd: plan.cwd,
      env: { ...compilerEnv(), ...plan.env },
      stdio: ['ignore', 'pipe', 'pipe'],
      // In a process group of its own, by which the compilers of a daemon that has died are found.
      detached: process.platform !== 'win32',
      windowsHide: true,
    })
    this.#child = child
    if (child.pid) writePidfile(plan.pidfilePath, child.pid)
    for (const stream of [child.stdout, child.stderr]) {
      const decoder = new OutputDecoder(writerOf(child))
      stream.on('data', (chunk: Buffer) => {
        log(decoder.write(chunk).trim())
        if (chunk.length < FLOOD_BYTES) return
        stream.pause()
        setTimeout(() => stream.resume(), FLOOD_PAUSE_MS)
      })
    }
    child.on('error', (error) => (this.#spawnError = error))
    child.on('exit', (code, signal) => {
      this.#exitedAt = performance.now()
      log(`exit code=${code} signal=${signal}`)
      if (!this.#isEnded) onExit(code)
    })
  }

  /** The process that serves. */
  get pid(): number | undefined {
    return this.#daemonPid ?? this.#child.pid
  }

  get isRunning(): boolean {
    return this.#child.pid !== undefined && this.#exitedAt === undefined
  }

  /** Resolves when the port answers, or a program without one has stayed alive. Throws why that will not happen. */
  async waitUntilUp(signal: AbortSignal): Promise<void> {
    while (!(await this.#isUp())) {
      const failure = this.#failure()
      if (failure) throw new Error(failure)
      await delay(READINESS_POLL_MS, undefined, { signal })
    }
  }

  /** Throws when the backend that was up has gone again. Otherwise it only ends through the signal. */
  async failWhenDown(signal: AbortSignal): Promise<never> {
    while (this.isRunning || (await this.#isUp())) await delay(READINESS_POLL_MS, undefined, { signal })
    throw new Error(say('backend.diedEarly'))
  }

  /** Takes whoever listens on the port for this run's daemon: it is recorded, and ended with the run. */
  async claimListener(port: number): Promise<void> {
    const pid = await getListeningPid(port)
    if (!pid) return
    this.#daemonPid = pid
    writePidfile(this.#plan.pidfilePath, pid)
  }

  /** Ends the program and its daemon with their descendants, and waits until they are gone. */
  async end(): Promise<void> {
    if (this.#isEnded) return
    this.#isEnded = true
    const pids = this.isRunning ? [this.#child.pid] : []
    if (this.#daemonPid !== this.#child.pid) pids.push(this.#daemonPid)
    await Promise.all(pids.map((pid) => pid && closeProcessTree(pid, GRACE_MS)))
    if (this.#child.pid) signalGroup(this.#child.pid, 'SIGKILL')
    // What it logs then must not come after the end: the plugin's log may be gone.
    if (this.isRunning && !isAlive(this.#child.pid!)) await once(this.#child, 'exit')
    removePidfile(this.#plan.pidfilePath)
  }

  async #isUp(): Promise<boolean> {
    const { port } = this.#plan
    if (port) return tcpProbe(port, PROBE_TIMEOUT_MS)
    return this.isRunning && performance.now() - this.#spawnedAt >= MIN_ALIVE_MS
  }

  #failure(): string | undefined {
    const { port, timeoutMs } = this.#plan
    const isLate = performance.now() - this.#spawnedAt > timeoutMs
    if (this.#spawnError) return say('backend.spawnFailed', { message: this.#spawnError.message })
    if (!port) return isLate && !this.isRunning ? say('backend.notAlive', { timeoutMs }) : undefined
    if (this.#exitedAt && performance.now() - this.#exitedAt > HANDOVER_MS)
      return say('backend.noHandover', { port })
    return isLate ? say('backend.portTimeout', { timeoutMs, port }) : undefined
  }
}
