/** All background runs: the stored records, and the runtimes of those that this process has started. */
import {
  type AgentCounts,
  type AgentRunRecord,
  countAgents,
  isFinished,
} from '@larkspan/core/unattended/agentRun.ts'
import { parsePatch } from '@larkspan/core/unattended/runPatch.ts'
import { sendToPage } from '../../base/events.ts'
import { getUserDataPath } from '../../base/folders.ts'
import { say } from '../../base/say.ts'
import { trustedWorktrees } from '../../workspace/project/trust.ts'
import { refreshPatchFromWorktree } from '../isolation/refreshPatchFromWorktree.ts'
import {
  cleanupStaleIsolatedWorkspaces,
  removeIsolatedWorkspace,
} from '../isolation/removeIsolatedWorkspace.ts'
import { AgentRunStore } from './AgentRunStore.ts'
import type { AgentRuntime } from './AgentRuntime.ts'
import { listPatchedSessions, readAgentPatch, removeAgentPatch, setPatchesAside } from './patchFiles.ts'

const MAX_IDLE_RUNTIMES = 20

export const agentRuntimes = new Map<string, AgentRuntime>()
let store: AgentRunStore | undefined
let toldCounts = JSON.stringify(countAgents([]))
let onCountsChanged = () => {}

/** Takes over what the last process left: what worked is interrupted, and what it had changed waits for review. */
export function openBackgroundRuns(): void {
  agentRuntimes.clear()
  store = new AgentRunStore(getUserDataPath())
  store.markInterruptedOnStartup()
  store.prune()
  if (store.hasLostRuns) setPatchesAside()
  for (const id of listPatchedSessions()) {
    const run = store.get(id)
    // A run whose changes are settled has no copy any more.
    if (run?.state === 'interrupted' && run.worktreePath) offerInterruptedChanges(run)
    if (run?.state !== 'review') removeAgentPatch(id)
  }
}

function offerInterruptedChanges(run: AgentRunRecord): void {
  const changedFiles = parsePatch(readAgentPatch(run.sessionId) ?? '')?.files.length
  if (changedFiles) saveRun(run, { state: 'review', endedAs: 'interrupted', changedFiles })
}

export function runStore(): AgentRunStore {
  if (!store) throw new Error('The background runs have not been opened')
  return store
}

export async function sweepStaleCopies(): Promise<void> {
  if (runStore().hasLostRuns) return
  for (const run of runStore().list()) {
    if (run.state === 'review' || isRunning(run.sessionId) || !(await isUntouched(run))) continue
    await releaseChanges(run)
    runStore().upsert(run)
  }
  await cleanupStaleIsolatedWorkspaces({
    protect: runStore()
      .list()
      .flatMap((run) => run.worktreePath ?? []),
  })
}

/** Of a copy that a crash has left without a patch. The user may have opened it, or the patch may have been too late. */
async function isUntouched({ worktreePath: dir, projectPath: realDir, startedAt }: AgentRunRecord) {
  if (!dir) return false
  const changes = refreshPatchFromWorktree([], { dir, realDir, startedAt, knownUntil: startedAt })
  return changes.then(
    (files) => files.length === 0,
    () => false,
  )
}

export async function interruptBackgroundRuns(): Promise<void> {
  for (const runtime of agentRuntimes.values()) runtime.end('interrupted')
  await Promise.all([...agentRuntimes.values()].map(({ turn }) => turn))
}

export const listAgentRuns = (): AgentRunRecord[] => store?.list().filter((run) => !run.archived) ?? []
export const agentCounts = (): AgentCounts => countAgents(listAgentRuns().map(({ state }) => state))
export const isRunning = (sessionId: string): boolean => agentRuntimes.get(sessionId)?.turn !== undefined

export function onAgentCountsChanged(listener: () => void): void {
  onCountsChanged = listener
}

export function requireRun(sessionId: string): AgentRunRecord {
  const record = runStore().get(sessionId)
  if (!record) throw new Error(say('background.unknown'))
  return record
}

export function saveRun(record: AgentRunRecord, changes: Partial<AgentRunRecord> = {}): void {
  runStore().upsert(Object.assign(record, changes, { updatedAt: Date.now() }))
  notifyAgentsChanged()
}

export async function archiveRun(sessionId: string): Promise<void> {
  if (isRunning(sessionId)) throw new Error(say('background.cannotArchive'))
  const record = requireRun(sessionId)
  requireReviewed(record)
  agentRuntimes.delete(sessionId)
  const released = releaseChanges(record)
  saveRun(record, { archived: true })
  runStore().prune()
  await released
}

/** For a chat that is to be deleted. A turn that is still ending clears its own copy away. */
export function forgetRun(sessionId: string): void {
  const [record, runtime] = [store?.get(sessionId), agentRuntimes.get(sessionId)]
  if (!record) return
  requireReviewed(record)
  if (runtime) runtime.isDeleted = true
  runtime?.end('stopped')
  if (!runtime?.turn) void releaseChanges(record)
  agentRuntimes.delete(sessionId)
  runStore().remove(sessionId)
  notifyAgentsChanged()
}

/** What it has changed would go with it. */
function requireReviewed({ state }: AgentRunRecord): void {
  if (state === 'review') throw new Error(say('background.reviewFirst'))
}

/** Removes a run's patch and its copy. The record names neither by the time this returns; saving it is the caller's. */
export function releaseChanges(record: AgentRunRecord): Promise<void> {
  const { sessionId, worktreePath } = record
  removeAgentPatch(sessionId)
  record.worktreePath = undefined
  if (!worktreePath) return Promise.resolve()
  trustedWorktrees.delete(worktreePath)
  return removeIsolatedWorkspace(worktreePath)
}

/** The records of those that are dropped stay; only their live conversations go. */
export function pruneRuntimeCache(): void {
  const idle = [...agentRuntimes.values()].filter(({ turn, record }) => !turn && isFinished(record))
  idle.sort((one, other) => other.record.updatedAt - one.record.updatedAt)
  for (const { record } of idle.slice(MAX_IDLE_RUNTIMES)) agentRuntimes.delete(record.sessionId)
}

function notifyAgentsChanged(): void {
  sendToPage('agents:changed')
  const counts = JSON.stringify(agentCounts())
  if (counts === toldCounts) return
  toldCounts = counts
  onCountsChanged()
}
