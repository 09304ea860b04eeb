/*
 * Checks where the CLI and its data folder are found, on fake homes that `freshProfile` fills with
 * files. The tests stub the environment variables that would otherwise let the machine's own setup
 * decide, and ask again after each change, since the answer depends on the files present at that
 * moment.
 */
import { chmodSync, rmSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { appRoot } from '../../base/folders.ts'
import { findCLI, findUsableCLI, getArduinoDataDir } from './arduinoLocation.ts'
import { freshProfile } from './testing/freshProfile.ts'

test("the user's own configuration says where the CLI keeps its cores", () => {
  const config = 'directories:\n  user: /w\n  data: "/big disk/Arduino15"\nlocale: en\n'
  const { home } = freshProfile({ '.arduino15/arduino-cli.yaml': config })
  // This variable outranks the configuration file, so a value set on the machine would hide what
  // is tested.
  vi.stubEnv('ARDUINO_DIRECTORIES_DATA', undefined)
  expect([home, getArduinoDataDir()]).toEqual([homedir(), '/big disk/Arduino15'])
})

/**
 * `findCLI` falls back to this file only if it exists and the system's AVR core is installed, so
 * the tests that expect it need both.
 */
const standIn = join(appRoot, 'tools/arduino-cli/arduino-cli')

test('a CLI from before 1.0 counts as missing', async () => {
  const { home } = freshProfile({
    'path/arduino-cli': '#!/bin/sh\necho arduino-cli Version: 0.35.3 Commit: 95cfd654',
  })
  vi.stubEnv('PATH', `${join(home, 'path')}:${process.env.PATH}`)
  chmodSync(join(home, 'path/arduino-cli'), 0o755)
  // The order of the three calls matters. The first still finds the old CLI; the second runs it,
  // reads `Version: 0.`, marks its path as outdated and searches again; the third shows that
  // `findCLI` now passes it over too.
  expect([findCLI(), await findUsableCLI(), findCLI()]).toEqual([
    join(home, 'path/arduino-cli'),
    standIn,
    standIn,
  ])
})

test('the CLI is looked for among the dependencies, on the search path, in the data folder, and last in the program', () => {
  // Listed from the highest rank to the lowest, as the loop below relies on.
  const places = [
    'data/Pelorand/plugins/bin/arduino-cli/arduino-cli',
    'path/arduino-cli',
    'arduino/arduino-cli',
  ]
  const { home } = freshProfile(Object.fromEntries(places.map((place) => [place, ''])))
  // The fake folder is the whole search path, so a CLI installed on the machine cannot be found.
  vi.stubEnv('PATH', join(home, 'path'))
  chmodSync(join(home, 'path/arduino-cli'), 0o755)
  // All three exist at first. Removing each one after it was found lets the next in rank come
  // forward.
  for (const place of places) {
    expect(findCLI()).toBe(join(home, place))
    rmSync(join(home, place))
  }
  expect(findCLI()).toBe(standIn)
})
