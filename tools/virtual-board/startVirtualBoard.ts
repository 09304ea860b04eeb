/** An Uno on a serial port of its own, for tests and for trying the program without hardware. */
import { fork } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, symlinkSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'

export interface VirtualBoard {
  /** The path to open, or to upload to. */
  port: string
  /** A program that runs with these variables finds the board, and no other, when it lists the serial ports. */
  env: { PATH: string }
  /** Pulls the cable: the port vanishes, and whoever has it open is cut off. The board keeps its firmware. */
  unplug(): Promise<void>
  plugIn(): Promise<void>
  stop(): Promise<void>
}

/** Starts a board that is plugged in and has no sketch yet. */
export async function startVirtualBoard(): Promise<VirtualBoard> {
  const folder = mkdtempSync(join(tmpdir(), 'virtual-board-'))
  const port = join(folder, 'ttyACM0')
  symlinkSync(join(import.meta.dirname, 'udevadm'), join(folder, 'udevadm'))
  const board = fork(join(import.meta.dirname, 'boardProcess.ts'), [port], { execArgv: [] })
  const ended = once(board, 'exit')
  const order = async (what: 'plugIn' | 'unplug') => {
    board.send(what)
    const isDone = await Promise.race([once(board, 'message'), ended.then(() => false)])
    if (!isDone) throw new Error('The virtual board has ended')
  }

  await order('plugIn')
  return {
    port,
    env: { PATH: folder + delimiter + process.env.PATH },
    unplug: () => order('unplug'),
    plugIn: () => order('plugIn'),
    async stop() {
      if (board.connected) board.disconnect()
      await ended
    },
  }
}
