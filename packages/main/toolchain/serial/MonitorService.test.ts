import { SerialPortMock } from 'serialport'
import { expect, test, vi } from 'vitest'
import { say } from '../../base/say.ts'
import type { ToolContext } from '../../base/tools/toolContext.ts'
import { monitorService } from './MonitorService.ts'
import { serialLogTools } from './serialLogTools.ts'
import { withSerialPause } from './withSerialPause.ts'

vi.mock('serialport', async (load) => {
  const real = await load<typeof import('serialport')>()
  return { ...real, SerialPort: real.SerialPortMock }
})

const sendToPage = vi.hoisted(() => vi.fn())
vi.mock('../../base/events.ts', () => ({
  sendToPage,
  sendManyToPage: async (...sent: unknown[]) => sendToPage(...sent),
}))

const PORT = 'COM3'
const MONITOR_HAS_IT = say('serialLog.monitored', { port: PORT })
const context = { scope: { port: PORT }, build: {}, signal: AbortSignal.any([]) } as ToolContext

test("the monitor and the agent's log take turns on a port, and open it no more often than needed", async () => {
  const { binding } = SerialPortMock
  binding.createPort(PORT)
  const open = vi.spyOn(binding, 'open')
  /** Each opening restarts the board; the rates tell whose it was. */
  const openings = () => open.mock.calls.map(([options]: { baudRate: number }[]) => options?.baudRate)
  const askLog = async () => [
    await serialLogTools.open({}, context),
    await serialLogTools.tail({}, context),
    await serialLogTools.send({ data: 'x' }, context),
  ]

  await serialLogTools.open({ baud: 300 }, context)
  await monitorService.open(PORT, 9600)
  for (const answer of await askLog()) expect(answer).toContain(MONITOR_HAS_IT)

  await monitorService.open(PORT, 19200)
  await monitorService.close(true)
  await withSerialPause(PORT, async () => expect(openings()).toEqual([300, 9600, 19200]))
  expect(openings()).toEqual([300, 9600, 19200, 19200])

  await monitorService.close()
  await expect.poll(() => openings()).toEqual([300, 9600, 19200, 19200, 300])
  await expect.poll(async () => (await askLog()).join()).not.toContain(MONITOR_HAS_IT)

  await serialLogTools.close({}, context)
  await monitorService.open(PORT, 9600)
  for (const answer of await askLog()) expect(answer).toContain(MONITOR_HAS_IT)
  await monitorService.close()
})

test('a monitor whose board goes away says so below its last words', async () => {
  const { binding } = SerialPortMock
  binding.createPort(PORT)
  const open = vi.spyOn(binding, 'open')
  await monitorService.open(PORT, 9600)
  const port = await open.mock.results[0]!.value
  port.read = () => Promise.reject(new Error('no such device'))
  port.emitData('bye')
  await expect
    .poll(() => sendToPage.mock.calls.slice(-2))
    .toEqual([
      ['monitor:onData', [expect.objectContaining({ data: `${say('monitor.lost')}\n` })]],
      ['monitor:onStatus', { connected: false, port: PORT, baudRate: 9600 }],
    ])
})
