import type { ScheduledTask } from '@larkspan/core/schedule/records.ts'
import type { TriggerEvent } from '@larkspan/core/schedule/triggers.ts'

/** A run whose row exists, and which must now be carried out. */
export interface ClaimedRun {
  /** As it was read before the claim. */
  task: ScheduledTask
  runId: string
  /** For a run that stands in for the slots missed during sleep, or while the program was closed. */
  makeup?: { scheduledAtMs: number; actualStartMs: number }
  event?: TriggerEvent
}

export type StopReason = 'user' | 'stalled' | 'signed_out' | 'app_quit'

export interface RunRequest extends ClaimedRun {
  /** Aborted with a `StopReason`. */
  signal: AbortSignal
}
