/** The one way in which a scheduled run changes the user's files. Each function throws its refusal. */

import type { AppliedPatch, PatchView } from '@larkspan/core/channels/schedule.ts'
import type { MainTextKey } from '@larkspan/core/i18n/mainTexts.ts'
import type { InboxKind, ScheduledRun } from '@larkspan/core/schedule/records.ts'
import { parsePatch, patchStats } from '@larkspan/core/unattended/runPatch.ts'
import { say } from '../../base/say.ts'
import { applyRunPatch, describeApplyResult } from '../isolation/applyRunPatch.ts'
import { withApplyLock } from '../isolation/withApplyLock.ts'
import { addInbox, archiveInbox, isWayToPatch } from './store/inbox.ts'
import { getRun, getRunPatch, markPatchApplied, saveRunPatch } from './store/runs.ts'
import { getTask } from './store/tasks.ts'

const beingApplied = new Set<string>()

/** Also one that has been applied or discarded. */
export function readPatch(runId: string): PatchView {
  const text = getRunPatch(runId)
  if (!text) throw new Error(say('schedule.patch.none'))
  const { workspace = '', files = [] } = parsePatch(text) ?? {}
  return { workspace, files, stats: patchStats(files), appliedAtMs: getRun(runId)?.patchAppliedAtMs ?? null }
}

/** What could not be applied, as where it touches the user's own lines, is left in the patch and waits on. */
export async function applyPatch(runId: string): Promise<AppliedPatch> {
  const { run, text } = waitingPatch(runId, 'schedule.patch.gone')
  const { workspace, files = [] } = parsePatch(text) ?? {}
  if (!workspace) throw new Error(say('schedule.patch.noWorkspace'))

  beingApplied.add(runId)
  const result = await withApplyLock(workspace, () => applyRunPatch(workspace, text)).finally(() =>
    beingApplied.delete(runId),
  )
  const summary = describeApplyResult(result)
  const rest = files.filter(({ path }) => !result.appliedPaths.includes(path))
  const keptPending = rest.length > 0
  if (!keptPending) markPatchApplied(runId)
  else if (result.applied > 0) saveRunPatch(runId, JSON.stringify({ workspace, files: rest }))
  if (result.applied > 0) report(run, 'found', 'schedule.inbox.applied', summary)
  return { applied: result.applied, skipped: result.skipped, summary, keptPending }
}

export function discardPatch(runId: string): void {
  const { run } = waitingPatch(runId, 'schedule.patch.none')
  if (markPatchApplied(runId))
    report(run, 'no_finding', 'schedule.inbox.discarded', say('schedule.inbox.discardedBody'))
}

/** Archived items never come back, so one whose patch waits would take that work with it. */
export function archiveItem(id: string): void {
  if (isWayToPatch(id)) throw new Error(say('schedule.patch.waits'))
  archiveInbox(id)
}

function waitingPatch(runId: string, ifNone: MainTextKey): { run: ScheduledRun; text: string } {
  const [run, text] = [getRun(runId), getRunPatch(runId)]
  if (!run || !text) throw new Error(say(ifNone))
  if (run.patchAppliedAtMs !== null || beingApplied.has(runId)) throw new Error(say('schedule.patch.settled'))
  return { run, text }
}

function report(
  { id: runId, taskId }: ScheduledRun,
  kind: InboxKind,
  title: MainTextKey,
  body: string,
): void {
  addInbox({ runId, taskId, kind, title: say(title, { name: getTask(taskId)?.name ?? '' }), body })
}
