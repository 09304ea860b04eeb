/** Going from one conversation to another, and the list of the saved ones. None of these throws. */
import { interruptOpenSteps } from '@larkspan/core/agent/applyTurnEvent.ts'
import { errorText } from '@larkspan/core/result.ts'
import { cutText } from '@larkspan/core/text/cutText.ts'
import type { ChatSessionRecord, DisplayMessage } from '@larkspan/core/types/conversation.ts'
import { bridge } from '../../base/bridge.ts'
import { t } from '../../base/i18n/text.ts'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { showToast } from '../../base/kit/showToast.ts'
import { preferences } from '../../base/state/preferences.ts'
import { findModel, loadMissingModels } from '../modelAccess/models.ts'
import { MODE_LOOKS, setAgentMode } from './agentModes.ts'
import { aiStore, NO_TITLE, planOf, showConversation, withPlan } from './aiStore.ts'
import { autoSaveSession, deletedIds } from './autoSaveSession.ts'
import { focusAI } from './columnStore.ts'
import { forgetLeftIn } from './composer/composerStore.ts'
import { enterProjectAt } from './enterProjectAt.ts'
import { neverEnded } from './turn/chatToProviderMessages.ts'
import { whileChanging } from './turn/sendMessage.ts'
import { abandonTurn, turnStore } from './turn/turnStore.ts'
import { settledRequests, undoStepsOf } from './turn/undoSteps.ts'
import { workContext } from './turn/workContext.ts'

const MAX_TITLE_CHARS = 200

let latestLoad = 0

export function newChat(): void {
  latestLoad++
  void leaveConversation()
  showConversation()
}

/** What the user does: the composer gets the keyboard. */
export function beginNewChat(): void {
  newChat()
  focusAI()
}

/**
 * Saves the conversation on screen, then shows the other with its mode, model and project. The newest call wins. What is
 * sent meanwhile is meant for the other.
 */
export const loadSession = (id: string): Promise<boolean> =>
  whileChanging((untilInStep) => showSession(id, untilInStep))

async function showSession(id: string, untilInStep: Promise<void>): Promise<boolean> {
  const mine = ++latestLoad
  await leaveConversation({ isForGood: id !== aiStore.getState().currentSessionId })
  // An undo takes its messages out only when its files are back.
  await untilInStep
  const session = await bridge.ai.loadSession(id).catch(ignoreFailure)
  if (!session) return false
  if (mine === latestLoad && session.projectPath) await enterProjectAt(session.projectPath)
  const settled = await settledRequests(session.id)
  if (mine !== latestLoad) return true

  const { queue } = turnStore.getState()
  turnStore.setState({ queue: [] })
  // An earlier request may have been taken up again while the other conversation was read.
  if (abandonTurn(t('ai.turn.left'))) void autoSaveSession()
  takeOverChoices(session)
  const { projectPath, projectType, plan } = session
  // After a crash the last save is from the middle of a turn.
  const messages = session.messages.map(interruptOpenSteps)
  const undoStack = undoStepsOf(messages, settled)
  showConversation({
    currentSessionId: session.id,
    currentSessionTitle: session.title === NO_TITLE ? '' : session.title,
    sessionProject: projectPath ? { path: projectPath, type: projectType ?? 'generic' } : null,
    // Background runs keep the plan beside the messages.
    chatMessages: plan && !planOf(messages) ? withPlan(messages, plan) : messages,
    undoStack,
  })
  // Whatever was open while they were written.
  turnStore.setState({ queue: queue.map((draft) => ({ ...draft, place: workContext() })) })
  // The program ended before the turn did.
  if (undoStack.length > 0 && neverEnded(messages.at(-1)!) && queue.length === 0)
    turnStore.setState({ error: { kind: 'unknown', message: t('ai.error.brokeOff') } })
  return true
}

export async function loadSessions(): Promise<boolean> {
  const sessions = await bridge.ai.loadSessions().catch(ignoreFailure)
  if (sessions) aiStore.setState({ sessions })
  return sessions !== undefined
}

/** Off the screen, if it is there. */
export function putSessionAway(id: string): void {
  if (id !== aiStore.getState().currentSessionId) return
  latestLoad++
  void leaveConversation({ isForGood: false })
  showConversation()
}

export async function deleteSession(id: string): Promise<void> {
  const isCurrent = () => id === aiStore.getState().currentSessionId
  // The end of a running turn would save it again.
  if (isCurrent()) abandonTurn()
  deletedIds.add(id)
  try {
    await bridge.ai.deleteSession(id)
  } catch (error) {
    deletedIds.delete(id)
    return showToast(errorText(error))
  }
  aiStore.setState(({ sessions }) => ({ sessions: sessions.filter((session) => session.id !== id) }))
  if (isCurrent()) showConversation()
  forgetLeftIn(id)
}

export async function renameSession(id: string, wish: string): Promise<boolean> {
  const title = cutText(wish.trim(), MAX_TITLE_CHARS)
  if (!title || !(await bridge.ai.renameSession(id, title).catch(ignoreFailure))?.ok) return false
  aiStore.setState((state) => ({
    sessions: state.sessions.map((session) => (session.id === id ? { ...session, title } : session)),
    currentSessionTitle: state.currentSessionId === id ? title : state.currentSessionTitle,
  }))
  return true
}

/** Takes what it needs of the conversation at once. One that is left for good is searched for memories. */
async function leaveConversation({ isForGood = true } = {}): Promise<void> {
  abandonTurn(t('ai.turn.left'))
  const { currentSessionId, chatMessages } = aiStore.getState()
  await autoSaveSession()
  if (isForGood && currentSessionId && chatMessages.length > 0) {
    bridge.ai.extractMemory(currentSessionId).catch(ignoreFailure)
  }
}

function takeOverChoices({ mode, modelId }: ChatSessionRecord<DisplayMessage>): void {
  if (mode && mode !== preferences.getState().agentMode) {
    setAgentMode(mode)
    showToast(t('ai.history.modeRestored', { mode: t(MODE_LOOKS[mode].label) }))
  }
  if (modelId) void takeOverModel(modelId)
}

/** Not stored: the next start begins with the model that the user chose. */
async function takeOverModel(modelId: string): Promise<void> {
  const [mine, { activeModelId }] = [latestLoad, preferences.getState()]
  // The account's models may not have been listed yet; meanwhile the user may choose another, or another conversation.
  if (!findModel(modelId)) await loadMissingModels()
  const isWanted = mine === latestLoad && activeModelId === preferences.getState().activeModelId
  if (isWanted && findModel(modelId)) preferences.setState({ activeModelId: modelId })
}
