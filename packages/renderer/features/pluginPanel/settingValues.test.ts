/*
 * Checks how form values with dotted keys are made from the nested stored record and turned back
 * into it, which addresses are refused, and how typed text is split into list entries.
 */
import { deepMergeObjects } from '@larkspan/core/json/nestedRecords.ts'
import type { PluginSetting } from '@larkspan/core/types/plugin.ts'
import { expect, test } from 'vitest'
import { defaultsOf, expandDottedKeys, findBadAddress, valuesOf, withEntry } from './settingValues.ts'

const SETTINGS: PluginSetting[] = [
  { key: 'proxy.url', title: 'Proxy', type: 'url' },
  { key: 'proxy.on', title: 'On', type: 'boolean', default: true },
  { key: 'indexes', title: 'Indexes', type: 'urlArray', default: [] },
]

test('stored values and defaults make the way through the form and back', () => {
  const stored = { proxy: { url: 'http://a', on: false } }
  expect(expandDottedKeys(valuesOf(SETTINGS, stored))).toEqual({ ...stored, indexes: [] })
})

test('what the user has emptied stays empty, and defaults replace what is stored', () => {
  const stored = { proxy: { url: 'http://a', on: null } }
  expect(valuesOf(SETTINGS, stored)['proxy.on']).toBeNull()
  const restored = JSON.parse(JSON.stringify(expandDottedKeys(defaultsOf(SETTINGS))))
  expect(deepMergeObjects(stored, restored)).toEqual({ proxy: { url: null, on: true }, indexes: [] })
})

// Capitals and a leading blank are accepted, while an empty text is refused. A key that is absent
// passes.
test.each([
  [{ indexes: [' HTTPS://a'] }, undefined],
  [{ indexes: ['https://a', 'ftp://b'] }, 'Indexes'],
  [{ 'proxy.url': '' }, 'Proxy'],
])('in %j the bad address is that of %s', (values, title) => {
  expect(findBadAddress(SETTINGS, values)?.title).toBe(title)
})

test.each([
  [' https://b ', ['https://a', 'https://b']],
  ['https://b, HTTPS://c,https://a', ['https://a', 'https://b', 'HTTPS://c']],
  ['https://mirror/https://b?of=c,d', ['https://a', 'https://mirror/https://b?of=c,d']],
  [' ', ['https://a']],
])('the list of https://a takes %j as %j', (typed, list) =>
  expect(withEntry(['https://a'], typed)).toEqual(list),
)
