import { existsSync, readdirSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { freshProfile } from '../plugins/testing/freshProfile.ts'
import { removeStandInLinks } from './removeStandInLinks.ts'

const AVR = 'arduino/packages/arduino/hardware/avr'

test("the stand-in's links leave the real data folder; a real core, and what they lead to, stay", () => {
  const { home } = freshProfile({
    'arduino/.stand-in-prepared': '',
    [`${AVR}/1.8.6/platform.txt`]: '',
    [`${AVR}/1.8.7/platform.local.txt`]: '',
    'system/platform.txt': '',
    'system/cores/Arduino.h': '',
  })
  for (const name of ['platform.txt', 'cores'])
    symlinkSync(join(home, 'system', name), join(home, AVR, '1.8.7', name))
  removeStandInLinks()
  expect(readdirSync(join(home, AVR))).toEqual(['1.8.6'])
  expect(existsSync(join(home, 'system/cores/Arduino.h'))).toBe(true)
})
