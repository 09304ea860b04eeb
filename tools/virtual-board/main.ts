/** Plugs in a virtual board for as long as a command runs, or without one until Ctrl+C. */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { startVirtualBoard } from './startVirtualBoard.ts'

const [program, ...args] = process.argv.slice(2)
const board = await startVirtualBoard()
console.log(`A virtual Uno is on ${board.port}`)

if (program) {
  const command = spawn(program, args, { stdio: 'inherit', env: { ...process.env, ...board.env } })
  const [code] = await once(command, 'exit')
  process.exitCode = code ?? 1
  await board.stop()
}
