/** The process in which the board lives, so that it runs whatever its owner is busy with. It ends with its owner. */
import { rmSync } from 'node:fs'
import { dirname } from 'node:path'
import { Uno } from './Uno.ts'
import { Wire } from './Wire.ts'

const STEP_MS = 2

const port = process.argv[2]!
const uno = new Uno()
let wire: Wire | undefined

setInterval(() => wire && uno.step(wire), STEP_MS)

process.on('message', (order) => {
  wire?.close()
  wire = order === 'plugIn' ? new Wire(port) : undefined
  uno.reset()
  process.send?.('done')
})

process.on('disconnect', () => {
  rmSync(dirname(port), { recursive: true, force: true })
  process.exit()
})
process.on('SIGINT', () => {}) // Ctrl+C reaches the owner too, whose end is the signal to tidy up
