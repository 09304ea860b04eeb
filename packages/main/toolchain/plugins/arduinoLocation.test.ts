import { chmodSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { appRoot } from '../../base/folders.ts'
import { findCLI } from './arduinoLocation.ts'
import { freshProfile } from './testing/freshProfile.ts'

test('the CLI is looked for among the dependencies, on the search path, in the data folder, and last in the program', () => {
  const places = [
    'data/Pelorand/plugins/bin/arduino-cli/arduino-cli',
    'path/arduino-cli',
    'arduino/arduino-cli',
  ]
  const { home } = freshProfile(Object.fromEntries(places.map((place) => [place, ''])))
  vi.stubEnv('PATH', join(home, 'path'))
  chmodSync(join(home, 'path/arduino-cli'), 0o755)
  for (const place of places) {
    expect(findCLI()).toBe(join(home, place))
    rmSync(join(home, place))
  }
  expect(findCLI()).toBe(join(appRoot, 'tools/arduino-cli/arduino-cli'))
})
