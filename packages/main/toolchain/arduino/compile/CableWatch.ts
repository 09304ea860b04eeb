/**
 * Notices a cable that is pulled, or loses contact for a moment, while avrdude talks to the board: on Linux it then reads
 * from the dead port for ever. Before and after that talk a missing port means nothing, since many boards leave the bus
 * when they restart.
 */
import { statOf } from '@larkspan/system/lookAround.ts'

const CHECK_MS = 1000
/** A bootloader may come up on another port than the chosen one. Only a port that is a file can be watched. */
const PORT_IN_USE = /Using port\s*: (\/.*\S)/i

export class CableWatch {
  readonly #pulled = new AbortController()
  #timer: NodeJS.Timeout | undefined

  /** Aborts when the cable has been pulled. */
  get signal(): AbortSignal {
    return this.#pulled.signal
  }

  /** Takes each line of the uploader. */
  hear(line: string): void {
    const port = PORT_IN_USE.exec(line)?.[1]
    if (port) this.#watch(port)
    else if (/avrdude done/i.test(line)) this.stop()
  }

  stop(): void {
    clearInterval(this.#timer)
  }

  #watch(port: string): void {
    // What comes back under the same name is another file.
    const fileThere = () => statOf(port)?.ino
    const opened = fileThere()
    let wasGone = false
    this.stop()
    this.#timer = setInterval(() => {
      // One more round, in which an uploader that has finished, or has noticed by itself, can say so.
      if (wasGone) this.#pulled.abort()
      wasGone = fileThere() !== opened
    }, CHECK_MS)
  }
}
