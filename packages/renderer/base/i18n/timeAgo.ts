import { formatDateTime } from './formatDateTime.ts'
import type { Translate } from './text.ts'

const MINUTE_MS = 60_000

/** "5 min ago", "yesterday"; the date and time from a week on and for what is to come. Empty where no time is known. */
export function timeAgo(timeMs: number | null, now: number, t: Translate): string {
  if (!timeMs) return ''
  const minutes = (now - timeMs) / MINUTE_MS
  const [hours, days] = [Math.floor(minutes / 60), Math.floor(minutes / 60 / 24)]
  if (Math.abs(minutes) < 1) return t('common.justNow')
  if (minutes < 0 || days >= 7) return formatDateTime(timeMs)
  if (days > 0) return days === 1 ? t('common.yesterday') : t('common.daysAgo', { n: days })
  return hours > 0 ? t('common.hoursAgo', { n: hours }) : t('common.minutesAgo', { n: Math.floor(minutes) })
}
