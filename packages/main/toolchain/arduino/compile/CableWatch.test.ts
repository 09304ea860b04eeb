import { renameSync } from 'node:fs'
import { join } from 'node:path'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { expect, test, vi } from 'vitest'
import { CableWatch } from './CableWatch.ts'

test('a port that was gone for a moment is no longer the one that the uploader reads from', () => {
  vi.useFakeTimers()
  const folder = tempFolder({ ttyACM0: '', again: '' })
  const cable = new CableWatch()
  cable.hear(`         Using Port                    : ${join(folder, 'ttyACM0')}`)
  vi.advanceTimersByTime(10_000)
  expect(cable.signal.aborted).toBe(false)
  renameSync(join(folder, 'again'), join(folder, 'ttyACM0'))
  vi.advanceTimersByTime(10_000)
  expect(cable.signal.aborted).toBe(true)
  cable.stop()
})
