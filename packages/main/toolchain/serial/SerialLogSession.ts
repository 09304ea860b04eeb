/**
 * The recording of one port: its newest lines, kept while the port is lent out or lost. Those from before that are told
 * apart, or the last words of an old firmware would pass for those of a new one that is silent.
 */

import { setTimeout as delay } from 'node:timers/promises'
import { oneAtATime } from '@larkspan/core/async/oneAtATime.ts'
import { errorText } from '@larkspan/core/result.ts'
import { NewestLines } from '@larkspan/core/text/NewestLines.ts'
import { unlessAborted } from '@larkspan/system/unlessAborted.ts'
import { type LinePort, openLinePort } from './openLinePort.ts'

/** Most boards restart when their port is opened. For so long the bootloader listens, and what it hears is lost. */
const BOARD_START_MS = 2_000

export class SerialLogSession {
  readonly port: string
  /** Without line endings. */
  readonly log = new NewestLines()
  /** How many lines had ever come when the port was last closed, and when it was closed for the last upload. */
  #closedAt = 0
  #uploadedAt = 0
  baud: number
  /** Its port is lent to an uploader or to the user's monitor. */
  paused = false
  /** The port has been its own at some time. */
  hasOpened = false
  /** Why nothing is being recorded. */
  error: string | undefined
  #line: LinePort | undefined
  #boardStart: Promise<void> = Promise.resolve()
  readonly #inTurn = oneAtATime()

  constructor(port: string, baud: number) {
    this.port = port
    this.baud = baud
  }

  /** Never rejects: a port that cannot be opened becomes the session's `error`. */
  start(tries = 1): Promise<void> {
    this.error = undefined
    return this.#inTurn(async () => {
      try {
        this.#line ??= await openLinePort({
          path: this.port,
          baudRate: this.baud,
          tries,
          onLine: (line) => this.log.add(line.replace(/\r$/, '')),
          onClose: (error) => {
            this.#line = undefined
            this.#closedAt = this.log.dropped + this.log.lines.length
            this.error = error?.message
          },
        })
        this.hasOpened = true
        this.#boardStart = delay(BOARD_START_MS, undefined, { ref: false })
      } catch (error) {
        this.error = errorText(error)
      }
    })
  }

  /** Since the port was last closed. */
  get current(): string[] {
    return this.#linesSince(this.#closedAt)
  }

  get earlier(): string[] {
    return this.log.lines.slice(0, this.log.lines.length - this.current.length)
  }

  /** Also from before the port was opened anew: a board with native USB drops it when it crashes. */
  get ofThisFirmware(): string[] {
    return this.#linesSince(this.#uploadedAt)
  }

  noteUpload(): void {
    this.#uploadedAt = this.#closedAt
  }

  /** Resolves when the port is free. */
  stop(): Promise<void> {
    return this.#inTurn(() => this.#line?.close())
  }

  /** Waits until the board can listen. Answers false when the port is not open. */
  async write(data: string, signal: AbortSignal): Promise<boolean> {
    if (this.#line) await unlessAborted(this.#boardStart, signal)
    if (!this.#line) return false
    await this.#line.write(data)
    return true
  }

  #linesSince(count: number): string[] {
    return this.log.lines.slice(Math.max(0, count - this.log.dropped))
  }
}
