/** How much the agent may do without asking. The setting `agentMode` owns it; the core process is told of each change. */
import { joinStops } from '@larkspan/core/async/joinStops.ts'
import type { AppTextKey } from '@larkspan/core/i18n/appTexts.ts'
import type { AgentMode } from '@larkspan/core/types/permissions.ts'
import { ListTodo, type LucideIcon, Shield, Zap } from 'lucide-react'
import { bridge } from '../../base/bridge.ts'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { preferences, setPreference } from '../../base/state/preferences.ts'

export const AGENT_MODES: readonly AgentMode[] = ['auto', 'default', 'plan']

export const MODE_LOOKS: Record<AgentMode, { icon: LucideIcon; label: AppTextKey; description: AppTextKey }> =
  {
    auto: { icon: Zap, label: 'ai.mode.auto', description: 'ai.mode.auto.desc' },
    default: { icon: Shield, label: 'ai.mode.default', description: 'ai.mode.default.desc' },
    plan: { icon: ListTodo, label: 'ai.mode.plan', description: 'ai.mode.plan.desc' },
  }

export const nextAgentMode = (mode: AgentMode): AgentMode =>
  AGENT_MODES[(AGENT_MODES.indexOf(mode) + 1) % AGENT_MODES.length]!

export function setAgentMode(mode: AgentMode): void {
  void setPreference('agentMode', mode)
}

export function cycleAgentMode(): void {
  setAgentMode(nextAgentMode(preferences.getState().agentMode))
}

/** Keeps the setting and the core's mode alike, whichever side changes it. */
export function followAgentMode(): () => void {
  /** The core answers each change with an event; taken for news, it would undo a quick second change. */
  let unanswered = 0
  const stopTelling = preferences.subscribe(({ agentMode }, before) => {
    if (agentMode === before.agentMode) return
    unanswered++
    bridge.ai
      .setAgentMode(agentMode)
      .finally(() => unanswered--)
      .catch(ignoreFailure)
  })
  const stopHearing = bridge.ai.onAgentModeChanged(({ mode }) => {
    if (unanswered === 0 && mode !== preferences.getState().agentMode) setAgentMode(mode)
  })
  return joinStops(stopTelling, stopHearing)
}
