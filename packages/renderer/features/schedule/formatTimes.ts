/** Times as the schedules page writes them. */
import { dateLocale, type Translate } from '../../base/i18n/text.ts'

const MINUTE_MS = 60_000

/** Making one costs more than drawing a card. */
const formats = new Map<string, Intl.DateTimeFormat>()

/** In the computer's zone unless a known one is given. */
export function formatDateTime(timeMs: number | null, timeZone?: string): string {
  if (!timeMs) return '—'
  const locale = dateLocale()
  const kind = `${locale} ${timeZone}`
  try {
    if (!formats.has(kind)) {
      const [year, two] = ['numeric', '2-digit'] as const
      const parts = { year, month: two, day: two, hour: two, minute: two }
      formats.set(kind, new Intl.DateTimeFormat(locale, { ...parts, hourCycle: 'h23', timeZone }))
    }
    return formats.get(kind)!.format(timeMs)
  } catch {
    return new Date(timeMs).toLocaleString(locale)
  }
}

export function relativeTime(timeMs: number | null, t: Translate): string {
  if (!timeMs) return t('schedules.never')
  const m = Math.floor((Date.now() - timeMs) / MINUTE_MS)
  const [h, d] = [Math.floor(m / 60), Math.floor(m / 60 / 24)]
  if (m < 0 || d >= 7) return formatDateTime(timeMs)
  if (d > 0) return t('schedules.daysAgo', { d })
  if (h > 0) return t('schedules.hoursAgo', { h })
  return m > 0 ? t('schedules.minutesAgo', { m }) : t('schedules.justNow')
}
