import { expect, onTestFinished, test, vi } from 'vitest'
import type { ToolContext } from '../../base/tools/toolContext.ts'
import { type LinePortOptions, openLinePort } from './openLinePort.ts'
import { serialLogService } from './SerialLogService.ts'
import { serialLogTools } from './serialLogTools.ts'
import { withSerialPause } from './withSerialPause.ts'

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

test('what came before the port was closed is marked and searched last, and no crash outlives an upload', async () => {
  let line: LinePortOptions
  vi.mocked(openLinePort).mockImplementation(async (options) => {
    line = options
    return { write: vi.fn(), close: async () => line.onClose() }
  })
  const context = { scope: { port: 'COM6' }, signal: AbortSignal.any([]) } as ToolContext
  await serialLogService.open('COM6', 9600)
  for (const text of ['t=1', 'Guru Meditation Error']) line!.onLine(text)
  line!.onClose(new Error('gone'))
  expect(await serialLogTools.grep({ pattern: 't=' }, context)).toMatch(/ 1 行：\n.*\nt=1\n.*\n.* gone\b/)
  expect(await serialLogTools.analyzeCrash({}, context)).toContain('Guru Meditation Error')
  await serialLogService.open('COM6', 9600)
  expect(await serialLogTools.tail({}, context)).toMatch(/旧固件：\]\nt=1\nGuru.*\n\[此后：无\]$/)
  expect(await serialLogTools.analyzeCrash({}, context)).toContain('Guru Meditation Error')

  await withSerialPause('COM6', async () => {})
  serialLogService.noteUpload('COM6')
  expect(await serialLogTools.analyzeCrash({}, context)).not.toContain('Guru')
  line!.onLine('t=2')
  expect(await serialLogTools.grep({ pattern: 't=', max: 1 }, context)).toMatch(/1 行：\nt=2\n\[另有 1 行/)
  expect(await serialLogTools.grep({ pattern: 't=' }, context)).toMatch(/t=1\n\[此后：\]\nt=2$/)
  expect(await serialLogTools.tail({ line: 1 }, context)).toMatch(/ 3 行，最近 1 行日志：\nt=2$/)

  await serialLogTools.close({}, context)
  expect(await serialLogTools.tail({ line: 1 }, context)).toMatch(/\nt=2\n.*\n.*没有运行中的日志会话。$/)
  vi.mocked(openLinePort).mockRejectedValueOnce(new Error('gone'))
  await serialLogService.open('COM6', 9600)
  expect(await serialLogTools.tail({ line: 1 }, context)).toMatch(/\nt=2\n.*\n.* gone\b/)
  await withSerialPause('COM6', async () => {})
  await serialLogService.open('COM6', 9600)
  expect(await serialLogTools.tail({}, context)).not.toContain('t=')
})

test("a night's event is found, and a log that has lost its beginning says so", async () => {
  vi.mocked(openLinePort).mockResolvedValueOnce({ write: vi.fn(), close: vi.fn() })
  const context = { scope: { port: 'COM8' }, signal: AbortSignal.any([]) } as ToolContext
  await serialLogService.open('COM8', 9600)
  const { onLine } = vi.mocked(openLinePort).mock.lastCall![0]
  const readDayAfter = async (text: string) => {
    for (const line of [text, ...Array(86_400).fill('t=21')]) onLine(line)
    const found = await serialLogTools.grep({ pattern: 'panic' }, context)
    return [found, await serialLogTools.analyzeCrash({}, context)].join('\n')
  }
  expect(await readDayAfter('panic 1')).toMatch(/ 1 行：\npanic 1\n.* 1 处/)
  expect(await serialLogTools.tail({ line: 86_401 }, context)).toMatch(/ 最近 86401 行日志：\npanic 1\n/)
  expect(await readDayAfter('all is well')).toMatch(/未找到 "panic"\n\[.*更早的.*更早的.*\]$/s)
})

test('a text waits until the board that restarts can hear it, and is dropped by a cancel', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const write = vi.fn(async () => {})
  vi.mocked(openLinePort).mockResolvedValueOnce({ write, close: vi.fn() })
  await serialLogService.open('COM7', 9600)
  const stop = new AbortController()
  const send = (data: string, signal = stop.signal) => serialLogService.send('COM7', data, signal)
  const cancelled = send('old')
  stop.abort()
  await expect(cancelled).rejects.toThrow()

  const sent = send('speed 3', AbortSignal.any([]))
  await vi.advanceTimersByTimeAsync(1000)
  expect(write).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1000)
  expect(await sent).toMatchObject({ ok: true })
  expect(write.mock.calls).toEqual([['speed 3']])
})

test('a pattern that would backtrack for years can be stopped', async () => {
  vi.mocked(openLinePort).mockImplementationOnce(async ({ onLine }) => {
    for (const line of ['word '.repeat(20), 'level 7']) onLine(line)
    return { write: vi.fn(), close: vi.fn() }
  })
  await serialLogService.open('COM4', 9600)
  const stop = new AbortController()
  const stuck = serialLogService.grep('COM4', '(\\w+\\s?)*;$', 9, stop.signal)
  expect(await serialLogService.grep('COM4', 'LEVEL \\d', 9, stop.signal)).toMatchObject({
    current: ['level 7'],
  })
  stop.abort()
  await expect(stuck).rejects.toThrow()
})
