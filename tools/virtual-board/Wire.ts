/** The board's end of a serial port: a pseudo-terminal that, like a USB port, knows whether somebody has it open. */
import { execFileSync } from 'node:child_process'
import { closeSync, readSync, rmSync, symlinkSync, writeSync } from 'node:fs'
import { createRequire } from 'node:module'

interface PtyBinding {
  open(columns: number, rows: number): { master: number; slave: number; pty: string }
}

// The package's own wrapper reads both ends, and closes the terminal when its first client leaves.
const pty: PtyBinding = createRequire(import.meta.url)('@lydell/node-pty/requireBinary.js').requireBinary(
  'pty.node',
)

export class Wire {
  readonly #port: string
  readonly #master: number
  readonly #buffer = Buffer.alloc(4096)

  /** Makes `port` a link to the other end. */
  constructor(port: string) {
    const terminal = pty.open(80, 24)
    execFileSync('stty', ['-F', terminal.pty, 'raw', '-echo'])
    closeSync(terminal.slave)
    symlinkSync(terminal.pty, port)
    this.#port = port
    this.#master = terminal.master
  }

  /** What has arrived since the last call, perhaps no byte; null while nobody has the port open. */
  read(): Buffer | null {
    try {
      return Buffer.from(this.#buffer.subarray(0, readSync(this.#master, this.#buffer)))
    } catch (error) {
      return (error as NodeJS.ErrnoException).code === 'EAGAIN' ? Buffer.alloc(0) : null
    }
  }

  /** Answers how many of the bytes found room. */
  write(bytes: number[] | Uint8Array): number {
    try {
      return writeSync(this.#master, Uint8Array.from(bytes))
    } catch {
      return 0 // nobody reads
    }
  }

  close(): void {
    rmSync(this.#port, { force: true })
    closeSync(this.#master)
  }
}
