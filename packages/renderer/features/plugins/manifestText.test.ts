import { expect, test, vi } from 'vitest'
import manifest from '../../../../resources/plugins/arduino-cli-toolchain/plugin.json' with { type: 'json' }
import { preferences } from '../../base/state/preferences.ts'
import { manifestText } from './manifestText.ts'

vi.mock('../../base/bridge.ts', () => import('../../base/testing/fakeBridge.ts'))

const textsIn = (value: unknown): string[] =>
  typeof value === 'string' ? [value] : Object.values(value ?? {}).flatMap(textsIn)

test('all of the shipped manifest can be shown in English, and no other plugin is translated', () => {
  preferences.setState({ language: 'en' })
  const shown = textsIn(manifest).map((text) => manifestText(manifest.id, text))
  expect(shown.filter((text) => /\p{Script=Han}/u.test(text))).toEqual([])
  expect(manifestText('other', manifest.category)).toBe(manifest.category)
})
