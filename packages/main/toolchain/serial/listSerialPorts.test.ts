import { SerialPort } from 'serialport'
import { expect, test, vi } from 'vitest'
import { listSerialPorts } from './listSerialPorts.ts'

const cases: [what: string, listed: object, path: string, manufacturer?: string][] = [
  [
    'a board on Windows',
    { path: 'COM3', manufacturer: 'Microsoft', vendorId: '2341', friendlyName: 'USB Serial Device (COM3)' },
    'COM3',
    'Arduino USB Serial Device',
  ],
  [
    'Bluetooth on Windows',
    { path: 'COM5', manufacturer: 'Microsoft', friendlyName: 'Standard Serial over Bluetooth link (COM5)' },
    'COM5',
    'Standard Serial over Bluetooth link',
  ],
  ['a port of macOS is called as the Arduino CLI calls it', { path: '/dev/tty.usb1' }, '/dev/cu.usb1'],
  [
    'Linux',
    { path: '/dev/ttyACM0', manufacturer: 'Arduino (www.arduino.cc)', vendorId: '2341' },
    '/dev/ttyACM0',
    'Arduino (www.arduino.cc)',
  ],
]
test.each(cases)('%s', async (_what, listed, path, manufacturer) => {
  vi.spyOn(SerialPort, 'list').mockResolvedValue([listed as never])
  expect(await listSerialPorts()).toMatchObject([{ path, manufacturer }])
})
