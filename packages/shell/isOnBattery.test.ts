import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { expect, test } from 'vitest'
import { isBatteryTheOnlySupply } from './isOnBattery.ts'

const draining = { 'BAT0/type': 'Battery\n', 'BAT0/status': 'Discharging\n', 'AC/type': 'Mains\n' }

test.each([
  ['an unplugged laptop', { ...draining, 'AC/online': '0\n' }, true],
  ['one whose charger cannot keep up', { ...draining, 'AC/online': '1\n' }, false],
  ['a desktop with a wireless mouse', { ...draining, 'BAT0/scope': 'Device\n' }, false],
])('%s', (_, files, isOnBattery) => expect(isBatteryTheOnlySupply(tempFolder(files))).toBe(isOnBattery))
