/*
 * Checks on a made-up panel with two selectors which arguments `withSelectorKeys` adds and which
 * it replaces.
 */
import type { PluginManifest } from '@larkspan/core/types/plugin.ts'
import { expect, test } from 'vitest'
import { withSelectorKeys } from './withSelectorKeys.ts'

test("a plugin gets each choice under its selector's id and key, and the port as it was chosen last", () => {
  const source = { transport: 'cli' as const }
  const selectors = [
    { id: 'clock', key: 'speed', title: '', source },
    { id: 'com', key: 'port', title: '', source },
  ]
  const manifest = { id: 'tiny', devicePanel: { id: 'panel', selectors } } as unknown as PluginManifest
  // `speed` is copied from `clock`. For the port the copy runs the other way: `port` is already
  // given, so `COM3` does not replace it, and `COM4` overwrites `com`.
  expect(withSelectorKeys(manifest, { clock: '1 MHz', com: 'COM3', port: 'COM4' })).toEqual({
    clock: '1 MHz',
    speed: '1 MHz',
    com: 'COM4',
    port: 'COM4',
  })
})
