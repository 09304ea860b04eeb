import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { freshHome } from './testing.ts'

vi.setConfig({ testTimeout: 120_000 })

const refusals: [line: string, reason: string][] = [
  ['compile -b arduino:avr:Uno S', 'board arduino:avr:Uno not found'],
  ['compile -b arduino:avr:uno:cpu=atmega328old S', "invalid option 'cpu'"],
  ['compile -b arduino:avr:nano:cpu=z80 S', "invalid value 'z80'"],
  ['compile -b arduino:avr:nano:cpu=atmega168:a=b S', 'not an FQBN'],
  ['compile -b arduino:samd:mkrzero S', 'platform not installed'],
  ['compile -b arduino:avr:uno .', 'main file missing'],
  ['compile --fast S', '--fast'],
  ['lib install Debounce 1.0.0', "Library '1.0.0@latest' not found"],
  ['core install larkspan:avr 1.0.0', 'invalid item 1.0.0'],
  ['core install arduino:samd', 'must be downloaded'],
  ['project archive S', 'unknown command'],
]
for (const [line, reason] of refusals) {
  test(`refuses "${line}"`, async () => {
    const run = await freshHome({ 'S/S.ino': '' }).cli(...line.split(' '), '--json')
    expect([run.code, run.stdout, JSON.parse(run.stderr)]).toEqual([
      1,
      '',
      { error: expect.stringContaining(reason) },
    ])
  })
}

test('the AVR core is there at the first run, and stays away once it is removed', async () => {
  const { cli, json } = freshHome()
  expect((await json('core', 'list')).platforms).toMatchObject([{ id: 'arduino:avr' }])
  expect(await cli('core', 'uninstall', 'arduino:avr', '--json')).toMatchObject({ code: 0, stdout: '' })
  expect(await json('core', 'list')).toEqual({ platforms: null })
  expect((await json('board', 'search', 'uno mini')).boards[0]).not.toHaveProperty('fqbn')
  await cli('core', 'install', 'arduino:avr')
  expect((await json('board', 'search', 'uno mini')).boards).toMatchObject([{ fqbn: 'arduino:avr:unomini' }])
})

test('a chosen version of a core takes the place of another', async () => {
  const { cli, json } = freshHome()
  const options = async () => (await json('board', 'details', '-b', 'larkspan:avr:bare328')).config_options
  await cli('core', 'install', 'larkspan:avr')
  expect(await options()).toMatchObject([
    { option: 'clock', values: [{ value: 'crystal', selected: true }, {}] },
  ])
  await cli('core', 'install', 'larkspan:avr@1.0.0')
  expect(await options()).toEqual([])
  expect((await json('core', 'search', 'breadboard')).platforms).toMatchObject([
    { installed_version: '1.0.0', latest_version: '1.1.0' },
  ])
})

test('libraries go where the settings file says, in the chosen version', async () => {
  const { home, env, cli, json } = freshHome({ 'cli.yaml': 'directories:\n  user: "My #1 boards"\n' })
  Object.assign(env, { ARDUINO_CONFIG_FILE: 'cli.yaml' })
  await cli('lib', 'install', 'MovingAverage@1.0.0')
  expect((await json('lib', 'list')).installed_libraries).toMatchObject([
    { library: { name: 'MovingAverage', version: '1.0.0' }, release: { version: '2.0.0' } },
  ])
  await cli('lib', 'install', 'MovingAverage')
  const has = (file: string) => existsSync(join(home, 'My #1 boards/libraries/MovingAverage/src', file))
  expect([has('MovingAverage.h'), has('MovingAverage.cpp')]).toEqual([true, false])
  await cli('lib', 'uninstall', 'MovingAverage')
  expect(await json('lib', 'list')).toEqual({ installed_libraries: null })
})

test('a daemon ends with its input unless it is told to daemonize', async () => {
  expect(await freshHome().cli('daemon', '--port', '0')).toMatchObject({ code: 0 })
})
