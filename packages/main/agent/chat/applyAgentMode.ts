import { agentMode } from '@larkspan/core/agent/messageChecks.ts'
import { orElse } from '@larkspan/core/json/checks.ts'
import { sendToPage } from '../../base/events.ts'
import { setExtra } from '../../base/settings/store.ts'

/**
 * Sets the mode of the turns that follow, and tells the page. A running turn only asks again when auto is left. What is no
 * mode is ignored.
 */
export function applyAgentMode(wanted: string): void {
  const mode = orElse(agentMode, undefined)(wanted)
  if (!mode) return
  setExtra('agentMode', mode)
  sendToPage('ai:agentModeChanged', { mode })
}
