/** Keeps the agents' store true for as long as the page lives. */
import { shallow } from 'zustand/shallow'
import { bridge } from '../../base/bridge.ts'
import { uiStore } from '../../base/state/uiStore.ts'
import { aiStore, onConversationSwitch } from '../chat/aiStore.ts'
import { turnStore } from '../chat/turn/turnStore.ts'
import { editorStore } from '../editor/editorStore.ts'
import { agentsStore, refreshBackgroundRuns, refreshScheduleSummary } from './agentsStore.ts'
import { foregroundRun } from './foregroundRun.ts'

export function followAgents(): () => void {
  const { agents, schedule } = bridge
  const { openAgentPeek, setAgentPanelSessionId, setWorktreeView } = uiStore.getState()
  const stops = [
    agents.onChanged(refreshBackgroundRuns),
    agents.onOpen(({ sessionId }) => sessionId && openAgentPeek(sessionId)),
    schedule.onChanged(refreshScheduleSummary),
    turnStore.subscribe(publishForegroundRun),
    aiStore.subscribe(publishForegroundRun),
    onConversationSwitch(() => setAgentPanelSessionId(null)),
    // The banner of a copy goes with it, by whichever road another project is opened.
    editorStore.subscribe(
      (now, before) => now.project?.path !== before.project?.path && setWorktreeView(null),
    ),
  ]
  void refreshBackgroundRuns()
  void refreshScheduleSummary()
  return () => {
    for (const stop of stops) stop()
  }
}

function publishForegroundRun(): void {
  const [before, currentRun] = [agentsStore.getState().currentRun, foregroundRun()]
  if (!shallow({ ...before, updatedAt: 0 }, { ...currentRun, updatedAt: 0 }))
    agentsStore.setState({ currentRun })
}
