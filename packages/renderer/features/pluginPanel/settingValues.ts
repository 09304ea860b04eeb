/** The values of a plugin's settings form, by dotted key, and their way from and to the stored record. */

import { deepMergeObjects, dotGet } from '@larkspan/core/json/nestedRecords.ts'
import type { PluginSetting } from '@larkspan/core/types/plugin.ts'

export type SettingValues = Record<string, unknown>

const WEB_ADDRESS = /^\s*https?:\/\//i

/** What is stored, else the default. A field that the user has emptied is stored as null, and stays empty. */
export function valuesOf(settings: PluginSetting[], stored: unknown): SettingValues {
  return Object.fromEntries(
    settings.map(({ key, default: fallback }) => {
      const value = dotGet(stored, key)
      return [key, value === undefined ? fallback : value]
    }),
  )
}

/** Each once. The Arduino IDE keeps several addresses in one line, with commas, and so they are copied. */
export const withEntry = (list: unknown, typed: string): string[] => [
  ...new Set([
    ...(Array.isArray(list) ? list.map(String) : []),
    ...typed
      .trim()
      .split(/[\s,]+(?=https?:\/\/)/i)
      .filter(Boolean),
  ]),
]

/** Without a default the field is emptied: a value that is absent would leave the stored one in place. */
export function defaultsOf(settings: PluginSetting[]): SettingValues {
  return Object.fromEntries(settings.map(({ key, default: fallback = null }) => [key, fallback]))
}

/** `{ 'a.b': 1 }` becomes `{ a: { b: 1 } }`. */
export function expandDottedKeys(values: SettingValues): Record<string, unknown> {
  return Object.entries(values)
    .map(
      ([key, value]) =>
        key.split('.').reduceRight((inner, step) => ({ [step]: inner }), value) as SettingValues,
    )
    .reduce(deepMergeObjects, {})
}

/** The first setting that should hold web addresses and holds something else. */
export function findBadAddress(settings: PluginSetting[], values: SettingValues): PluginSetting | undefined {
  return settings.find(
    ({ key, type }) =>
      (type === 'url' || type === 'urlArray') &&
      [values[key] ?? []].flat().some((entry) => typeof entry !== 'string' || !WEB_ADDRESS.test(entry)),
  )
}
