/// <reference lib="esnext.temporal" />
/**
 * The instants at which a cron expression fires in a time zone. The search walks the wall clock and converts only
 * its match: a time that autumn repeats fires in its first pass, and one that spring skips moves on by the gap.
 */
import { fnv1a } from '../text/fnv1a.ts'
import { type CronFields, validateCron } from './validateCron.ts'

const MINUTE_MS = 60_000
const MAX_STEPS = 100_000
const MAX_JITTER_MS = 60_000

/** The first slot after `fromMs`; nothing for an invalid expression. Throws for an unknown zone. */
export function nextCronSlot(expression: string, zone: string, fromMs: number): number | undefined {
  const cron = validateCron(expression)
  if (!cron.ok) return undefined

  // A wall time is held as the date that reads the same in UTC.
  const { offsetNanoseconds } = Temporal.Instant.fromEpochMilliseconds(fromMs).toZonedDateTimeISO(zone)
  const wall = new Date(fromMs + offsetNanoseconds / 1e6)
  wall.setUTCSeconds(60, 0)

  for (let step = 0; step < MAX_STEPS; step++) {
    if (skipToLaterCandidate(wall, cron.fields)) continue
    const slot = Temporal.PlainDateTime.from(wall.toISOString().slice(0, -1)).toZonedDateTime(zone)
    // During the second pass of a repeated hour, the matches in that hour lie in the past.
    if (slot.epochMilliseconds > fromMs) return slot.epochMilliseconds
    wall.setTime(wall.getTime() + MINUTE_MS)
  }
  return undefined
}

export function previewSlots(expression: string, zone: string, fromMs: number, count: number): number[] {
  const slot = count > 0 ? nextCronSlot(expression, zone, fromMs) : undefined
  return slot === undefined ? [] : [slot, ...previewSlots(expression, zone, slot, count - 1)]
}

/** Spreads the tasks of one slot: later by up to a tenth of the period, and for one task always by the same. */
export function applyJitter(slotMs: number, taskId: string, periodMs: number): number {
  const ceiling = Math.min(MAX_JITTER_MS, Math.floor(periodMs / 10))
  return slotMs + (Number.parseInt(fnv1a(taskId), 16) % (ceiling + 1))
}

export function isTimeZone(zone: string): boolean {
  try {
    Temporal.Now.zonedDateTimeISO(zone)
    return true
  } catch {
    return false
  }
}

/** Moves on by the coarsest unit that does not match. False when all do. */
function skipToLaterCandidate(wall: Date, fields: CronFields): boolean {
  if (!fields.month.has(wall.getUTCMonth() + 1))
    wall.setTime(Date.UTC(wall.getUTCFullYear(), wall.getUTCMonth() + 1))
  else if (!dayMatches(wall, fields)) wall.setUTCHours(24, 0)
  else if (!fields.hour.has(wall.getUTCHours())) wall.setUTCMinutes(60)
  else if (!fields.minute.has(wall.getUTCMinutes())) wall.setUTCSeconds(60)
  else return false
  return true
}

/** Where both day fields are restricted, either is enough. */
function dayMatches(wall: Date, { dom, dow, domAll, dowAll }: CronFields): boolean {
  const [isDate, isWeekday] = [dom.has(wall.getUTCDate()), dow.has(wall.getUTCDay())]
  return domAll || dowAll ? isDate && isWeekday : isDate || isWeekday
}
