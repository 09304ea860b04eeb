import { SerialPortMock } from 'serialport'
import { expect, test, vi } from 'vitest'
import { openLinePort } from './openLinePort.ts'

vi.mock('serialport', async (load) => {
  const real = await load<typeof import('serialport')>()
  return { ...real, SerialPort: real.SerialPortMock }
})

test('a question shows before its line ends, and the line then comes whole', async () => {
  SerialPortMock.binding.createPort('COM4')
  const open = vi.spyOn(SerialPortMock.binding, 'open')
  const [onLine, onUnfinished] = [vi.fn(), vi.fn()]
  const line = await openLinePort({ path: 'COM4', baudRate: 9600, onLine, onUnfinished, onClose() {} })
  const board = await open.mock.results[0]!.value
  open.mockRestore()
  board.emitData('Ready\nHow many? ')
  await expect.poll(() => onUnfinished.mock.calls).toEqual([['How many? ']])
  expect(onLine.mock.calls).toEqual([['Ready']])
  board.emitData('5\n')
  await expect.poll(() => onLine.mock.calls).toEqual([['Ready'], ['How many? 5']])
  await line.close()
  expect(onUnfinished).toHaveBeenCalledOnce()
})

test('a board that was pulled out counts as closed even when its port cannot be closed', async () => {
  const gone = () => Promise.reject(new Error('no such device'))
  const { binding } = SerialPortMock
  const open = binding.open.bind(binding)
  vi.spyOn(binding, 'open').mockImplementation(async (options: Parameters<typeof open>[0]) => {
    const port = await open(options)
    const close = port.close.bind(port)
    return Object.assign(port, { read: gone, close: () => close().then(gone) })
  })
  binding.createPort('COM3')
  const onClose = vi.fn()
  const line = await openLinePort({ path: 'COM3', baudRate: 9600, onLine() {}, onClose })
  await expect.poll(() => onClose).toHaveBeenCalledOnce()
  await line.close()
})

test.each([
  ['Opening COM3: Access denied', '另一个程序正在使用 COM3'],
  ['Error: Device or resource busy, cannot open COM3', '另一个程序正在使用 COM3'],
  ['Error Resource temporarily unavailable Cannot lock port', '另一个程序正在使用 COM3'],
  ['Error: Permission denied, cannot open COM3', 'usermod'],
])('a port that answers "%s"', async (reason, told) => {
  vi.spyOn(SerialPortMock.binding, 'open').mockRejectedValue(new Error(reason))
  const opening = openLinePort({ path: 'COM3', baudRate: 9600, onLine() {}, onClose() {} })
  await expect(opening).rejects.toThrow(told)
})
