/** When two names mean one memory, and what the file of a new one is called. */

/** Where letter case is ignored, its file would be the index. */
const RESERVED_SLUG = 'memory'

export const normalizeTitle = (title: string): string => title.toLowerCase().replace(/[\s\p{P}\p{S}]+/gu, '')

/** Titles of symbols alone have nothing left to compare, so they must be equal as they stand. */
export const isSameTitle = (a: string, b: string): boolean =>
  (normalizeTitle(a) || a) === (normalizeTitle(b) || b)

/** Only the ASCII of a name shows, so "ESP32 引脚" and "ESP32 串口" want the same slug: the later adds its hash. */
export function freeSlugFor(name: string, taken: readonly string[]): string {
  const ascii = name.toLowerCase().match(/[a-z0-9]+/g)
  let slug = ascii?.join('-') ?? RESERVED_SLUG
  while (slug === RESERVED_SLUG || taken.includes(slug)) slug += `-${hashOf(name)}`
  return slug
}

const hashOf = (name: string): string =>
  [...name].reduce((hash, character) => (hash * 31 + character.codePointAt(0)!) >>> 0, 0).toString(36)
