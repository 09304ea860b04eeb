/** All that agents are doing or have left for the user: the chat's turn, background runs and scheduled tasks. */
import type { ListedInboxItem, ScheduleStatus } from '@larkspan/core/schedule/records.ts'
import { type AgentCounts, type AgentRunRecord, countAgents } from '@larkspan/core/unattended/agentRun.ts'
import { useShallow } from 'zustand/react/shallow'
import { bridge } from '../../base/bridge.ts'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { makeStore } from '../../base/kit/makeStore.ts'
import { uiStore } from '../../base/state/uiStore.ts'
import type { ForegroundRun } from './foregroundRun.ts'
import { noticeLook } from './looks.ts'

export interface AgentsState {
  currentRun?: ForegroundRun
  backgroundRuns: AgentRunRecord[]
  scheduleStatus?: ScheduleStatus
  /** Without those whose changes the user has dealt with. Absent until the scheduler has been asked. */
  notices?: ListedInboxItem[]
  /** The background run that the panel shows in place of the list. */
  peeked?: string
}

export const agentsStore = makeStore<AgentsState>(() => ({ backgroundRuns: [] }))

export function openPeek(peeked: string): void {
  agentsStore.setState({ peeked })
  uiStore.getState().setLeftPanelTab('agents')
}
export const closePeek = (): void => agentsStore.setState({ peeked: undefined })

let latestRuns = 0
let latestSchedule = 0

export async function refreshBackgroundRuns(): Promise<void> {
  const mine = ++latestRuns
  const backgroundRuns = await bridge.agents.list().catch(ignoreFailure)
  if (backgroundRuns && mine === latestRuns) agentsStore.setState({ backgroundRuns })
}

export async function refreshScheduleSummary(): Promise<void> {
  const mine = ++latestSchedule
  const { schedule } = bridge
  const [scheduleStatus, notices = []] = await Promise.all([
    schedule.status().catch(ignoreFailure),
    schedule.listInbox().catch(ignoreFailure),
  ])
  if (mine === latestSchedule)
    agentsStore.setState({ scheduleStatus, notices: notices.filter(({ settledAs }) => !settledAs) })
}

export function agentCounters({
  currentRun,
  backgroundRuns,
  scheduleStatus,
  notices = [],
}: AgentsState): AgentCounts {
  const own = countAgents([currentRun?.phase ?? 'done', ...backgroundRuns.map(({ state }) => state)])
  const scheduled = countAgents(notices.map(({ kind }) => noticeLook(kind).group))
  return {
    needsInput: own.needsInput + scheduled.needsInput,
    working: own.working + (scheduleStatus?.running ? 1 : 0),
    // A patch goes on waiting when its notice is cleared.
    review: own.review + Math.max(scheduled.review, scheduleStatus?.pendingPatches ?? 0),
  }
}

export const useAgentCounters = (): AgentCounts => agentsStore(useShallow(agentCounters))
