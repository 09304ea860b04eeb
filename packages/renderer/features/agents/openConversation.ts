/*
 * Brings a conversation into the chat. The one that is already current is merely focused, without
 * loading or asking; another is loaded first, and the chat is shown only if that succeeds,
 * otherwise a toast tells of the failure.
 */
import { t } from '../../base/i18n/text.ts'
import { askToConfirm } from '../../base/kit/askToConfirm.ts'
import { showToast } from '../../base/kit/showToast.ts'
import { aiStore } from '../chat/aiStore.ts'
import { attachAgent, focusAI } from '../chat/columnStore.ts'
import { loadSession } from '../chat/sessions.ts'
import { agentsStore } from './agentsStore.ts'
import { isForegroundBusy } from './foregroundRun.ts'

export function showChat(): void {
  attachAgent()
  focusAI()
}

/** Shows a saved conversation in the chat. Where that would stop a turn, the user is asked first. */
export async function openConversation(sessionId: string): Promise<void> {
  if (sessionId === aiStore.getState().currentSessionId) return showChat()
  // The question comes second in the `||`, so it appears only while the foreground run is busy.
  const mayLeave =
    !isForegroundBusy(agentsStore.getState().currentRun) ||
    (await askToConfirm(t('agents.action.continue'), t('agents.confirm.switchRunning')))
  if (!mayLeave) return
  if (await loadSession(sessionId)) showChat()
  else showToast(t('agents.error.openSession'))
}
