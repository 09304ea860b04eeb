import { dateLocale } from './text.ts'

/** Making one costs more than drawing a card. */
const formats = new Map<string, Intl.DateTimeFormat>()

/** A date with its time, in the computer's zone unless a known one is given. */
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
