import { join } from 'node:path'
import { ARDUINO_PLUGIN_ID } from '@larkspan/core/types/plugin.ts'
import { expect, test } from 'vitest'
import { isStandInServing } from '../plugins/arduinoLocation.ts'
import { findDependency } from '../plugins/dependencyPlaces.ts'
import { addPlugin, freshProfile } from '../plugins/testing/freshProfile.ts'
import { inTurn } from './compile/buildQueue.ts'
import { fetchRealCli } from './fetchRealCli.ts'

test('the real CLI is fetched although the stand-in serves, and takes over when no build runs', async () => {
  const { home } = freshProfile({ real: '' })
  const offer = (file: string) =>
    addPlugin(ARDUINO_PLUGIN_ID, { dependencies: [{ name: 'arduino-cli', path: join(home, file) }] })
  offer('unreachable')
  expect([(await fetchRealCli()).ok, isStandInServing()]).toEqual([false, true])

  offer('real')
  const build = Promise.withResolvers<void>()
  void inTurn({ owner: 'user' }, () => build.promise)
  const fetched = fetchRealCli()
  await expect.poll(() => findDependency('arduino-cli', ARDUINO_PLUGIN_ID)).toBeTruthy()
  expect(isStandInServing()).toBe(true)
  build.resolve()
  expect([(await fetched).ok, isStandInServing()]).toEqual([true, false])
})
