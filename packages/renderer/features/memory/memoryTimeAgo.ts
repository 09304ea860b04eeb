import type { Translate } from '../../base/i18n/text.ts'

const UNITS = [
  [86_400_000, 'memories.daysAgo'],
  [3_600_000, 'memories.hoursAgo'],
  [60_000, 'memories.minutesAgo'],
] as const

/** In the largest unit that fits, rounded down. A time of 0 is unknown. */
export function memoryTimeAgo(mtimeMs: number, now: number, t: Translate): string {
  if (!mtimeMs) return '—'
  const age = now - mtimeMs
  const unit = UNITS.find(([ms]) => age >= ms)
  return unit ? t(unit[1], { n: Math.floor(age / unit[0]) }) : t('memories.justNow')
}
