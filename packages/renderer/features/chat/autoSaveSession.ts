import { SaveSender, type SentPart } from '@larkspan/core/agent/changedMessages.ts'
import { isScheduledSessionId } from '@larkspan/core/agent/sessionIds.ts'
import { errorText } from '@larkspan/core/result.ts'
import type { DisplayMessage } from '@larkspan/core/types/conversation.ts'
import { bridge, onDisconnect } from '../../base/bridge.ts'
import { t } from '../../base/i18n/text.ts'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { showToast } from '../../base/kit/showToast.ts'
import { preferences } from '../../base/state/preferences.ts'
import { aiStore, currentProjectInfo, ensureSessionId, NO_TITLE, planOf, titleOf } from './aiStore.ts'
import { newSessionId } from './ids.ts'
import { turnStore, withReplaced } from './turn/turnStore.ts'

const FAILURE_NOTICE_PAUSE_MS = 60_000

let lastFailureNoticeAt = 0

/** An action that began before may end only now, and must not bring them back. */
export const deletedIds = new Set<string>()

const sender = new SaveSender<DisplayMessage>()
onDisconnect(() => sender.forget())

/** Saves the conversation as it is at the call. Never fails: a toast tells of a failure, at most once a minute. */
export async function autoSaveSession({ allowEmpty = false } = {}): Promise<void> {
  const { chatMessages, currentSessionId, currentSessionTitle } = aiStore.getState()
  if (chatMessages.length === 0 && !allowEmpty) return
  // It may have been deleted with its task, and would come back where nobody finds it.
  if (currentSessionId && isScheduledSessionId(currentSessionId)) return
  const title = currentSessionTitle || titleOf(chatMessages)
  if (title !== currentSessionTitle) aiStore.setState({ currentSessionTitle: title })
  const { messages, part } = sender.take(withWaitingPlan(withReplaced(chatMessages)), crypto.randomUUID())
  try {
    await saveAs(currentSessionId ?? ensureSessionId(), messages, part)
  } catch (error) {
    sender.forget()
    console.error('[Chat] could not save the conversation:', error)
    if (Date.now() - lastFailureNoticeAt < FAILURE_NOTICE_PAUSE_MS) return
    lastFailureNoticeAt = Date.now()
    showToast(t('ai.history.saveFailed', { msg: errorText(error) }))
  }
}

/** It stands only on its card, which does not outlast the program. */
function withWaitingPlan(messages: DisplayMessage[]): DisplayMessage[] {
  const { running, pendingPlan } = turnStore.getState()
  const plan = pendingPlan?.plan
  if (!plan) return messages
  return messages.map((message) =>
    message.id !== running?.replyId || message.content.includes(plan)
      ? message
      : { ...message, content: [message.content, plan].filter(Boolean).join('\n\n') },
  )
}

/** The conversation as it is now stays among the saved ones, besides what becomes of it here. Never fails. */
export async function keepCopyOfSession(): Promise<void> {
  try {
    await saveAs(newSessionId(), aiStore.getState().chatMessages)
    showToast(t('ai.history.copyKept'))
  } catch (error) {
    ignoreFailure(error)
  }
}

/**
 * For an action during which the user may leave the conversation. It is then saved with the messages that the action
 * gives it, and with all else as it is now; unless it was deleted meanwhile. Never fails.
 */
export function saverOfLeftSession(): (messages: DisplayMessage[]) => Promise<void> {
  const { currentSessionId } = aiStore.getState()
  const about = aboutSession()
  return async (messages) => {
    const isLeft = currentSessionId !== aiStore.getState().currentSessionId
    if (!currentSessionId || !isLeft || deletedIds.has(currentSessionId)) return
    await bridge.ai.saveSession(currentSessionId, messages, ...about, planOf(messages)).catch(ignoreFailure)
  }
}

function saveAs(sessionId: string, messages: DisplayMessage[], part?: SentPart): Promise<void> {
  const plan = planOf(withReplaced(aiStore.getState().chatMessages))
  return bridge.ai.saveSession(sessionId, messages, ...aboutSession(), plan, part)
}

function aboutSession() {
  const { currentSessionTitle, sessionProject } = aiStore.getState()
  const { agentMode, activeModelId } = preferences.getState()
  const project = sessionProject ?? currentProjectInfo()
  return [currentSessionTitle || NO_TITLE, agentMode, activeModelId, project?.path, project?.type] as const
}
