import { expect, test, vi } from 'vitest'
import type { ToolContext } from '../../base/tools/toolContext.ts'
import { openLinePort } from './openLinePort.ts'
import { serialLogService } from './SerialLogService.ts'
import { serialLogTools } from './serialLogTools.ts'

vi.mock('./openLinePort.ts')

test('a log that never got its port does not take it after an upload', async () => {
  vi.mocked(openLinePort).mockRejectedValueOnce(new Error('Resource busy'))
  expect(await serialLogService.open('COM3', 9600)).toMatchObject({ ok: false })
  await serialLogService.pause('COM3')
  expect(await serialLogService.resume('COM3')).toBe(false)
  expect(openLinePort).toHaveBeenCalledOnce()
})

test('a log without a line is told from no log', async () => {
  vi.mocked(openLinePort).mockResolvedValueOnce({ write: vi.fn(), close: vi.fn() })
  const read = async () => {
    const context = { scope: { port: 'COM5' } } as ToolContext
    return [await serialLogTools.tail({}, context), await serialLogTools.grep({ pattern: 'x' }, context)]
  }
  expect((await read()).join()).toMatch(/serial_log_open.*serial_log_open/)
  await serialLogService.open('COM5', 9600)
  expect((await read()).join()).not.toContain('serial_log_open')
})

test('a pattern that would backtrack for years can be stopped', async () => {
  vi.mocked(openLinePort).mockImplementationOnce(async ({ onLine }) => {
    for (const line of ['word '.repeat(20), 'level 7']) onLine(line)
    return { write: vi.fn(), close: vi.fn() }
  })
  await serialLogService.open('COM4', 9600)
  const stop = new AbortController()
  const stuck = serialLogService.grep('COM4', '(\\w+\\s?)*;$', 9, stop.signal)
  expect(await serialLogService.grep('COM4', 'LEVEL \\d', 9, stop.signal)).toEqual(['level 7'])
  stop.abort()
  await expect(stuck).rejects.toThrow()
})
