import { expect, test } from 'vitest'
import { readBoardDetails, readBoardNames, readConnectedBoards } from './boardRecords.ts'

test('a recognised board is named; a bare port goes by its serial number and takes no upload', () => {
  const [uno, bare] = readConnectedBoards({
    detected_ports: [
      {
        matching_boards: [{ name: 'Arduino Uno', fqbn: 'arduino:avr:uno' }],
        port: { address: 'COM3', properties: { vid: '0x2341', pid: '0x0043' } },
      },
      { matching_boards: null, port: { address: 'COM4', properties: { serialNumber: 'A1' } } },
    ],
  })
  expect(uno).toMatchObject({ name: 'Arduino Uno', fqbn: 'arduino:avr:uno', port: { upload: true } })
  expect(bare).toMatchObject({ name: 'A1', fqbn: '', port: { label: 'COM4', upload: false } })
  expect(readConnectedBoards({ detected_ports: null })).toEqual([])
})

test('a catalogue may be a bare list or a record', () => {
  const boards = [{ fqbn: 'a:b:c' }, { name: 'Not installed' }]
  for (const document of [boards, { boards }]) {
    expect(readBoardNames(document)).toEqual([
      { name: 'a:b:c', fqbn: 'a:b:c' },
      { name: 'Not installed', fqbn: '' },
    ])
  }
})

test('details carry options and hardware; those of an unknown board only its id', () => {
  const values = ['plain', { value: 'old', value_label: 'Old', selected: true }]
  const details = readBoardDetails(
    { config_options: [{ option: 'cpu', values }], build_properties: ['build.mcu=atmega328p'] },
    'a:b:c',
  )
  expect(details).toMatchObject({
    mcu: 'atmega328p',
    configOptions: [{ name: 'cpu', selected: 'old', values: [{ name: 'plain' }, { label: 'Old' }] }],
  })
  expect(readBoardDetails(null, 'a:b:c')).toEqual({ fqbn: 'a:b:c', name: 'a:b:c', configOptions: [] })
})
