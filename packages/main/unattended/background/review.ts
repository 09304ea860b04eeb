/** What becomes of a write run's changes. A refusal is thrown with the text for the user. */
import { resolve } from 'node:path'
import { errorText } from '@larkspan/core/result.ts'
import type { AgentRunRecord } from '@larkspan/core/unattended/agentRun.ts'
import {
  type PatchApplyResult,
  type PatchFile,
  parsePatch,
  type RunPatch,
} from '@larkspan/core/unattended/runPatch.ts'
import { isFolder } from '@larkspan/system/lookAround.ts'
import { say } from '../../base/say.ts'
import { trustedWorktrees } from '../../workspace/project/trust.ts'
import { applyRunPatch } from '../isolation/applyRunPatch.ts'
import { refreshPatchFromWorktree } from '../isolation/refreshPatchFromWorktree.ts'
import { isIsolatedWorkspace } from '../isolation/removeIsolatedWorkspace.ts'
import { withApplyLock } from '../isolation/withApplyLock.ts'
import { releaseChanges, requireRun, saveRun } from './backgroundRuns.ts'
import { readAgentPatch, writeAgentPatch } from './patchFiles.ts'

export function getPatch(sessionId: string): RunPatch & { patch: string } {
  const record = requireRun(sessionId)
  const patch = readAgentPatch(sessionId)
  if (patch === undefined) throw new Error(say('background.noPatch'))
  const { workspace, files } = parsed(patch)
  return { patch, workspace: workspace || targetOf(record), files }
}

/** What is skipped or not selected goes on waiting. With the last file the run ends, and its copy goes. */
export function applyPatch(
  sessionId: string,
  paths?: string[],
): Promise<PatchApplyResult & { remaining: number }> {
  return withApplyLock(targetOf(requireRun(sessionId)), async () => {
    const record = requireRun(sessionId)
    const workspace = targetOf(record)
    if (record.state !== 'review') throw new Error(say('background.nothingToApply'))
    if (!workspace) throw new Error(say('background.noTarget'))
    if (paths?.length === 0) throw new Error(say('background.noneSelected'))
    const text = readAgentPatch(sessionId)
    if (text === undefined) throw new Error(say('background.patchLost'))

    const copyReadAt = Date.now()
    const shown = parsed(text).files
    const files = await withEditsOfCopy(shown, record)
    const unseen = files.flatMap((file) => notYetSeen(file, shown) ?? [])
    const only = files
      .map(({ path }) => path)
      .filter((path) => (paths?.includes(path) ?? true) && !unseen.some((file) => file.path === path))
    if (paths && only.length + unseen.length === 0) throw new Error(say('background.selectionGone'))

    const result = await applyRunPatch(workspace, JSON.stringify({ workspace, files }), {
      allowDelete: true,
      only,
    })
    const remaining = files.filter(({ path }) => !result.appliedPaths.includes(path))
    // Its chat may have been deleted meanwhile; saving would bring the run back.
    requireRun(sessionId)
    if (remaining.length > 0) {
      writeAgentPatch(sessionId, JSON.stringify({ workspace, files: remaining }))
      saveRun(record, { changedFiles: remaining.length, copyReadAt })
    } else await settle(record, { state: record.endedAs ?? 'done', appliedAt: Date.now() })
    return {
      ...result,
      skipped: [...result.skipped, ...unseen],
      notSelected: files.length - only.length - unseen.length,
      remaining: remaining.length,
    }
  })
}

export function discardPatch(sessionId: string): Promise<void> {
  return withApplyLock(targetOf(requireRun(sessionId)), () => {
    const record = requireRun(sessionId)
    if (record.state !== 'review') throw new Error(say('background.nothingToDiscard'))
    return settle(record, { state: 'discarded', discarded: true })
  })
}

/** Lets the page open the copy as a project, and find back to the real one. */
export function openWorktree(sessionId: string) {
  const record = requireRun(sessionId)
  const { realWorkspace = '', isolationKind: kind = 'copy' } = record
  const path = copyOf(record)
  if (!path) throw new Error(say('background.copyGone'))
  trustedWorktrees.add(path)
  if (realWorkspace) trustedWorktrees.add(resolve(realWorkspace))
  return { path, realWorkspace, kind }
}

const targetOf = (record: AgentRunRecord) => record.realWorkspace || record.projectPath

const copyOf = ({ worktreePath: dir }: AgentRunRecord) =>
  dir && isIsolatedWorkspace(dir) && isFolder(dir) ? dir : undefined

function parsed(text: string): RunPatch {
  const patch = parsePatch(text)
  if (!patch) throw new Error(say('patch.unparsable'))
  return patch
}

async function withEditsOfCopy(files: PatchFile[], record: AgentRunRecord): Promise<PatchFile[]> {
  const dir = copyOf(record)
  if (!dir) return files
  const { startedAt, endedAt, copyReadAt = 0 } = record
  try {
    return await refreshPatchFromWorktree(files, {
      dir,
      realDir: targetOf(record),
      startedAt,
      knownUntil: Math.max(endedAt ?? startedAt, copyReadAt),
    })
  } catch (error) {
    throw new Error(say('background.refreshFailed', { reason: errorText(error) }))
  }
}

/** A file or a deletion that the list did not show is not applied until it has. */
function notYetSeen({ path, after }: PatchFile, shown: PatchFile[]) {
  const listed = shown.find((file) => file.path === path)
  if (after === null && listed?.after !== null) return { path, reason: say('background.deletedInCopy') }
  return listed ? undefined : { path, reason: say('background.changedInCopy') }
}

function settle(record: AgentRunRecord, ending: Partial<AgentRunRecord>): Promise<void> {
  const released = releaseChanges(record)
  saveRun(record, ending)
  return released
}
