/** Keeps the agents' store true for as long as the page lives. */
import { joinStops } from '@larkspan/core/async/joinStops.ts'
import { shallow } from 'zustand/shallow'
import { bridge } from '../../base/bridge.ts'
import { aiStore, onConversationSwitch } from '../chat/aiStore.ts'
import { attachAgent } from '../chat/columnStore.ts'
import { turnStore } from '../chat/turn/turnStore.ts'
import { editorStore } from '../editor/editorStore.ts'
import { showWorktree } from '../editor/worktreeStore.ts'
import { agentsStore, openPeek, refreshBackgroundRuns, refreshScheduleSummary } from './agentsStore.ts'
import { foregroundRun } from './foregroundRun.ts'

/**
 * Starts both reads at once, so the store fills without waiting for an event, then ties every
 * later change to its refresh. The caller gets one function that joins the stops of all the
 * subscriptions.
 */
export function followAgents(): () => void {
  const { agents, schedule } = bridge
  void refreshBackgroundRuns()
  void refreshScheduleSummary()
  return joinStops(
    agents.onChanged(refreshBackgroundRuns),
    agents.onOpen(({ sessionId }) => sessionId && openPeek(sessionId)),
    schedule.onChanged(refreshScheduleSummary),
    turnStore.subscribe(publishForegroundRun),
    aiStore.subscribe(publishForegroundRun),
    onConversationSwitch(() => attachAgent()),
    // The banner of a copy goes with it, by whichever road another project is opened.
    editorStore.subscribe((now, before) => now.project?.path !== before.project?.path && showWorktree()),
  )
}

/**
 * Listens to both chat stores because foregroundRun reads from both. It stamps a new updatedAt at
 * each call, so the times are levelled to 0 before comparing; otherwise every store event would
 * count as a change. The stored time is thus that of the last real change, and at rest two
 * undefined runs compare equal.
 */
function publishForegroundRun(): void {
  const [before, currentRun] = [agentsStore.getState().currentRun, foregroundRun()]
  if (!shallow({ ...before, updatedAt: 0 }, { ...currentRun, updatedAt: 0 }))
    agentsStore.setState({ currentRun })
}
