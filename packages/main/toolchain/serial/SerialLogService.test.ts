import { expect, test, vi } from 'vitest'
import { openLinePort } from './openLinePort.ts'
import { serialLogService } from './SerialLogService.ts'

vi.mock('./openLinePort.ts')

test('a log that never got its port does not take it after an upload', async () => {
  vi.mocked(openLinePort).mockRejectedValueOnce(new Error('Resource busy'))
  expect(await serialLogService.open('COM3', 9600)).toMatchObject({ ok: false })
  await serialLogService.pause('COM3')
  expect(await serialLogService.resume('COM3')).toBe(false)
  expect(openLinePort).toHaveBeenCalledOnce()
})
