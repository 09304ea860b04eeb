/** For files that people and models write by hand, where "220" and 220 mean the same. Neither function throws. */

/** A text, number or flag as its text; anything else is empty. */
export const asText = (value: unknown): string =>
  value === undefined || typeof value === 'object' ? '' : String(value)

/** The finite number that a value reads as, else `fallback`. A blank text reads as 0. */
export function asNumber(value: unknown, fallback = 0): number {
  const read = typeof value === 'object' ? Number.NaN : Number(value)
  return Number.isFinite(read) ? read : fallback
}
