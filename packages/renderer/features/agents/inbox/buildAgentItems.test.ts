/*
 * Checks how runs, notices, the scheduler's status and saved conversations merge into rows and
 * counts. Most cases share one state: a working run on s1, a running task and an unread notice on
 * s2.
 */
import type { ListedInboxItem, ScheduleStatus } from '@larkspan/core/schedule/records.ts'
import type { AgentRunRecord } from '@larkspan/core/unattended/agentRun.ts'
import { expect, test, vi } from 'vitest'
import { type AgentsState, agentCounters } from '../agentsStore.ts'
import { buildAgentItems } from './buildAgentItems.ts'

// Vitest lifts this above the imports, so the stores load with the fake bridge.
vi.mock('../../../base/bridge.ts', () => import('../../../base/testing/fakeBridge.ts'))

/**
 * The path's closing slash and the marked last paragraph are there to be stripped, giving "Blink"
 * and "Last words".
 */
const run = {
  sessionId: 's1',
  state: 'working',
  projectPath: '/w/Blink/',
  lastOutput: 'First\n\n## **Last**  `words`\n\n',
  updatedAt: 5,
}
const agents: AgentsState = {
  backgroundRuns: [run as AgentRunRecord],
  scheduleStatus: { running: { taskId: 't' }, pendingPatches: 3 } as ScheduleStatus,
  notices: [
    { id: 'n', taskId: 't', sessionId: 's2', kind: 'pending_change', createdAtMs: 4 } as ListedInboxItem,
  ],
}

test('each conversation is listed once, and of the other saved ones the eight newest that have messages', () => {
  // Falling timestamps make s0 the newest, but it has no messages. With s1 and s2 already listed,
  // s3 to s10 fill the eight places and s11 drops out.
  const sessions = Array.from({ length: 12 }, (_, n) => ({
    ...{ id: `s${n}`, title: '', projectPath: null, projectType: null },
    ...{ timestamp: -n, messageCount: n },
  }))
  const items = buildAgentItems(agents, [{ id: 't', name: 'Nightly' }], sessions)
  expect(items.slice(0, 3)).toMatchObject([
    { group: 'working', title: 'Nightly' },
    { group: 'working', sessionId: 's1', origin: 'Blink', detail: 'Last words' },
    { group: 'review', sessionId: 's2', unread: true },
  ])
  expect(items.slice(3).map(({ sessionId }) => sessionId)).toEqual([
    's3',
    's4',
    's5',
    's6',
    's7',
    's8',
    's9',
    's10',
  ])
})

test('a run that failed after it had changed files says so while they wait', () => {
  // The group stays review while the tone and the detail come from the failure.
  const ending = { state: 'review', endedAs: 'failed', error: 'Wrong key' }
  const failed = { ...run, ...ending } as AgentRunRecord
  expect(buildAgentItems({ backgroundRuns: [failed] }, [], [])).toMatchObject([
    { group: 'review', tone: 'error', detail: 'Wrong key' },
  ])
})

test('patches that wait are counted also without their notices', () => {
  // Working is the run plus the running task. Review is the larger of 1 notice and 3 patches, not
  // their sum.
  expect(agentCounters(agents)).toEqual({ needsInput: 0, working: 2, review: 3 })
})
