/*
 * Runs every text of the two shipped manifests through `manifestText` in English and expects no
 * Chinese characters to remain; a text under another plugin's id must come back unchanged.
 */
import { expect, test, vi } from 'vitest'
import arduino from '../../../../resources/plugins/arduino-cli-toolchain/plugin.json' with { type: 'json' }
import dev from '../../../../resources/plugins/dev/plugin.json' with { type: 'json' }
import { preferences } from '../../base/state/preferences.ts'
import { manifestText } from './manifestText.ts'

vi.mock('../../base/bridge.ts', () => import('../../base/testing/fakeBridge.ts'))

/**
 * Collects strings at any depth. Null counts as an empty object, and numbers and booleans have no
 * values, so they add nothing.
 */
const textsIn = (value: unknown): string[] =>
  typeof value === 'string' ? [value] : Object.values(value ?? {}).flatMap(textsIn)

test('all of the shipped manifests can be shown in English, and no other plugin is translated', () => {
  preferences.setState({ language: 'en' })
  const shown = [arduino, dev].flatMap((manifest) =>
    textsIn(manifest).map((text) => manifestText(manifest.id, text)),
  )
  expect(shown.filter((text) => /\p{Script=Han}/u.test(text))).toEqual([])
  expect(manifestText('other', arduino.category)).toBe(arduino.category)
})
