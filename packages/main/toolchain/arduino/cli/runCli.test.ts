import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { type Stream, startDaemon } from '@larkspan/grpc/testing.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { grpcConnection } from '../../backends/grpcConnection.ts'
import { profileWithCli } from '../testing/profileWithCli.ts'
import { runCli } from './runCli.ts'

test('after a first download that broke off, the daemon fetches the indexes once more, and all runs wait for it', async () => {
  const { home } = profileWithCli('ls "$ARDUINO_DIRECTORIES_DATA"')
  let inits = 0
  const { port } = await startDaemon({
    Init(call: Stream) {
      if (++inits > 1)
        for (const name of ['package_index.json', 'library_index.json'])
          writeFileSync(join(home, 'arduino', name), '{}')
      call.end()
    },
  })
  await grpcConnection.connectToBackend(port)
  onTestFinished(() => grpcConnection.disconnect())

  const runs = await Promise.all([runCli([]), runCli([])])
  const listed = expect.objectContaining({ stdout: 'library_index.json\npackage_index.json\n' })
  expect([inits, ...runs]).toEqual([2, listed, listed])
})

test('a run that waits for the first download goes on when a restart takes the daemon away', async () => {
  profileWithCli('echo sound')
  const { port } = await startDaemon({ Init() {} })
  await grpcConnection.connectToBackend(port, { initTimeoutMs: 1 })
  const wait = vi.spyOn(grpcConnection, 'waitForFirstInit')
  const run = runCli([])
  await expect.poll(() => wait).toHaveBeenCalled()
  grpcConnection.disconnect()
  expect(await run).toMatchObject({ ok: true, stdout: 'sound\n' })
})
