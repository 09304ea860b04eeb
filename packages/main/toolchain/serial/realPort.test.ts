import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { expect, onTestFinished, test, vi } from 'vitest'
import { Wire } from '../../../../tools/virtual-board/Wire.ts'
import { openLinePort } from './openLinePort.ts'

test('a line comes when the board sends it, not when the program next has something else to do', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'port-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const wire = new Wire(join(folder, 'tty'))
  vi.useFakeTimers({ toFake: ['setInterval'] })
  onTestFinished(() => void vi.useRealTimers())
  const said = Promise.withResolvers<string>()
  const path = join(folder, 'tty')
  const line = await openLinePort({ path, baudRate: 9600, onLine: said.resolve, onClose() {} })
  // The library is waiting by then.
  await delay(100)
  wire.write(Buffer.from('Ready\n'))
  expect(await Promise.race([said.promise, delay(5000, 'nothing')])).toBe('Ready')
  await line.close()
  wire.close()
})
