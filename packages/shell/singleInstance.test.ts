import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, renameSync } from 'node:fs'
import { createServer } from 'node:net'
import { join } from 'node:path'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { expect, onTestFinished, test } from 'vitest'

const START = `
  import { claimSingleInstance } from ${JSON.stringify(import.meta.resolve('./singleInstance.ts'))}
  process.stdout.write('ready')
  process.stdin.once('data', async () => {
    const claim = await claimSingleInstance(process.argv[1], [], async () => 'running')
    process.stdout.write(claim.isFirst ? 'first' : claim.answer)
  })`

test.skipIf(process.platform === 'win32')('of many starts at once after a crash, one runs', async () => {
  const folder = tempFolder()
  const socket = join(folder, 'instance', 'socket')
  mkdirSync(join(folder, 'instance'), { mode: 0o700 })
  const crashed = createServer().listen(`${socket}.old`)
  await once(crashed, 'listening')
  renameSync(`${socket}.old`, socket)
  crashed.close()

  const starts = Array.from({ length: 8 }, () =>
    spawn(process.execPath, ['--input-type=module', '-e', START, folder]),
  )
  onTestFinished(() => {
    for (const start of starts) start.kill()
  })
  const hear = () => Promise.all(starts.map(async ({ stdout }) => String(await once(stdout, 'data'))))
  await hear()
  const answers = hear()
  for (const { stdin } of starts) stdin.write('go')
  expect((await answers).sort()).toEqual(['first', ...Array(7).fill('running')])
})
