/** One start, check or test at a time changes the packages and the built page of this clone; the others wait for it. */
import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { rmSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { root } from './places.mjs'

/** Answers what the work answers. The system ends the turn of a process that dies. */
export async function inTurn(work) {
  const waiting = new Set()
  const server = createServer((other) => waiting.add(other.on('error', () => {}).unref()))
  const path = pathOfTurn()
  for (let isFirst = true; !(await listen(server, path)); isFirst = false) {
    if (isFirst) console.log('Waiting for another start in this folder to get ready…')
    await untilFree(path)
  }
  try {
    return await work()
  } finally {
    server.close()
    for (const other of waiting) other.destroy()
  }
}

/** On Linux and Windows the name vanishes with its owner; elsewhere it is a file that a killed process leaves behind. */
function pathOfTurn() {
  const digest = createHash('sha256').update(root).digest('hex')
  const name = `larkspan-turn-${digest.slice(0, 16)}`
  if (process.platform === 'linux') return `\0${name}`
  return process.platform === 'win32' ? `\\\\.\\pipe\\${name}` : join(tmpdir(), name)
}

async function listen(server, path) {
  try {
    await once(server.listen(path).unref(), 'listening')
    return true
  } catch (error) {
    if (error.code === 'EADDRINUSE') return false
    throw error
  }
}

/** Its end may come as an error, which is as good. */
function untilFree(path) {
  const first = connect(path)
  first.on(
    'error',
    ({ code }) => code === 'ECONNREFUSED' && path.startsWith('/') && rmSync(path, { force: true }),
  )
  return new Promise((resolve) => first.on('close', resolve))
}
