/** The ladder of a task that looks again at growing intervals, and from the last step on at that one. */
import { type Language, textLookup } from '../i18n/lookup.ts'
import { backoffTexts } from '../i18n/texts/backoffTexts.ts'
import { parseJson } from '../json/jsonFields.ts'

const MINUTE_MS = 60_000
const HOUR_MS = 60 * MINUTE_MS
const MIN_STEP_MS = 10_000
const MAX_STEP_MS = 24 * HOUR_MS

/** A stored ladder may have been edited by hand: steps that are too short are dropped. Never empty. */
export function parseBackoffSteps(stored: string | null): number[] {
  const parsed = parseJson(stored ?? '')
  const steps = Array.isArray(parsed) ? parsed.map(Number) : []
  return orDefault(steps.filter((step) => Number.isFinite(step) && step >= MIN_STEP_MS))
}

/** A ladder that somebody asks for is honoured as far as it can be. Never empty. */
export function normalizeBackoffSteps(wantedMs: readonly number[]): number[] {
  const steps = wantedMs
    .filter((step) => Number.isFinite(step) && step > 0)
    .map((step) => Math.min(MAX_STEP_MS, Math.max(MIN_STEP_MS, Math.round(step))))
  return orDefault(steps.sort((one, other) => one - other))
}

/** The wait after so many runs. */
export const nextBackoffDelayMs = (steps: readonly number[], runCount: number): number =>
  steps[Math.min(runCount, steps.length - 1)]!

export function formatBackoffSteps(steps: readonly number[], language: Language): string {
  const lookUp = textLookup(backoffTexts)
  const named = steps.map((step) => {
    if (step % HOUR_MS === 0) return lookUp('hours', language, { n: step / HOUR_MS })
    if (step % MINUTE_MS === 0) return lookUp('minutes', language, { n: step / MINUTE_MS })
    return lookUp('seconds', language, { n: Math.round(step / 1000) })
  })
  return lookUp('ladder', language, { steps: named.join(' → ') })
}

const orDefault = (steps: number[]) =>
  steps.length > 0 ? steps : [1, 5, 15, 60].map((minutes) => minutes * MINUTE_MS)
