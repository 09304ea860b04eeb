/** Records within records, addressed by dotted paths. They may come from the page or from a plugin. */
import { isRecord } from './isRecord.ts'

type Nested = Record<string, unknown>

const PROTOTYPE_KEYS = ['__proto__', 'constructor', 'prototype']

/** The value at a path such as "a.b.c"; nothing for an empty path or one that leads nowhere. */
export function dotGet(root: unknown, path: string | undefined): unknown {
  if (!path) return undefined
  return path.split('.').reduce((value, key) => {
    return typeof value === 'object' && value && Object.hasOwn(value, key)
      ? (value as Nested)[key]
      : undefined
  }, root)
}

/** A new record: records on both sides are merged, anything else in the patch replaces, nothing is deleted. */
export function deepMergeObjects(base: Nested, patch: Nested): Nested {
  const merged = { ...base }
  for (const [key, value] of Object.entries(patch)) {
    if (PROTOTYPE_KEYS.includes(key)) continue
    const current = merged[key]
    merged[key] = isRecord(value) ? deepMergeObjects(isRecord(current) ? current : {}, value) : value
  }
  return merged
}

/** Every value of a patch with its dotted path. Lists and empty records are values too. */
export function flattenPatchLeaves(patch: Nested, prefix = ''): [path: string, value: unknown][] {
  return Object.entries(patch).flatMap(([key, value]) =>
    isRecord(value) && Object.keys(value).length > 0
      ? flattenPatchLeaves(value, `${prefix}${key}.`)
      : [[prefix + key, value]],
  )
}
