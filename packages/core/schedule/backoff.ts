/** The ladder of a task that looks again at growing intervals, and from the last step on at that one. */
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

/** For the model. */
export const formatBackoffSteps = (steps: readonly number[]): string =>
  `${steps.map(formatStep).join(' → ')}（之后保持最疏档）`

function formatStep(step: number): string {
  if (step % HOUR_MS === 0) return `${step / HOUR_MS} 小时`
  return step % MINUTE_MS === 0 ? `${step / MINUTE_MS} 分钟` : `${Math.round(step / 1000)} 秒`
}

const orDefault = (steps: number[]) =>
  steps.length > 0 ? steps : [1, 5, 15, 60].map((minutes) => minutes * MINUTE_MS)
