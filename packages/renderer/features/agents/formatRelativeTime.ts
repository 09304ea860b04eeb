/*
 * Phrases a point in time by its signed distance from the now that the caller passes in, so future
 * times work too.
 */
import { tApp } from '@larkspan/core/i18n/appTexts.ts'
import type { Language } from '@larkspan/core/i18n/lookup.ts'

/**
 * Every gap from here on rounds to at least one minute: 50 seconds ago gives round(-0.83) = -1.
 */
const JUST_NOW_MS = 45_000
const UNITS = [
  ['minute', 60_000, 60],
  ['hour', 3_600_000, 24],
  ['day', 86_400_000, 7],
] as const

/** "5 minutes ago", "yesterday"; from a week on, the date. Empty for what is no time. */
export function formatRelativeTime(timeMs: number, nowMs: number, language: Language): string {
  // The negated comparison also catches NaN; the second test catches numbers too large for a Date.
  if (!(timeMs > 0) || Number.isNaN(new Date(timeMs).getTime())) return ''
  const ahead = timeMs - nowMs
  if (Math.abs(ahead) < JUST_NOW_MS) return tApp('agents.justNow', language)
  // Units must go from small to large, as the first that fits is used. 30 hours ago is past the 24
  // of hours, so it becomes round(-1.25) = -1 day, "yesterday".
  for (const [unit, unitMs, limit] of UNITS) {
    if (Math.abs(ahead) < unitMs * limit)
      return new Intl.RelativeTimeFormat(language, { numeric: 'auto' }).format(
        Math.round(ahead / unitMs),
        unit,
      )
  }
  const digits = '2-digit'
  return new Date(timeMs).toLocaleString(language, {
    month: digits,
    day: digits,
    hour: digits,
    minute: digits,
    hourCycle: 'h23',
  })
}
