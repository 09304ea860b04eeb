/**
 * The conversation on screen and the saved ones. The chosen model, the mode and the thinking levels are settings and live
 * in `preferences`.
 */
import { isScheduledSessionId } from '@larkspan/core/agent/sessionIds.ts'
import { cutText } from '@larkspan/core/text/cutText.ts'
import type { ActivePlan, ChatSessionSummary, DisplayMessage } from '@larkspan/core/types/conversation.ts'
import type { RevertResult } from '@larkspan/core/types/fileChanges.ts'
import { bridge } from '../../base/bridge.ts'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { makeStore } from '../../base/kit/makeStore.ts'
import { editorStore } from '../editor/editorStore.ts'
import { newSessionId } from './ids.ts'
import { chatToProviderMessages } from './turn/chatToProviderMessages.ts'

const MAX_TITLE_CHARS = 30
/** How a conversation without a request is saved. */
export const NO_TITLE = 'New Chat'

export interface SessionProject {
  path: string
  type: string
}

/** One turn as undo sees it. Its files are found by the message that began it. */
export interface UndoStep {
  userMessageId: string
  chatBefore: DisplayMessage[]
}

/** A turn that was taken back: its files too, or the messages alone. */
export interface RedoStep extends UndoStep {
  chatAfter: DisplayMessage[]
  withFiles: boolean
  /** Of the files that went back. */
  paths: string[]
}

export type FileResults = Pick<RevertResult, 'reverted' | 'skipped'>

/** What a rewind took away, kept so that it can be brought back. */
export interface RewindBarrier extends FileResults {
  removedChat: DisplayMessage[]
  /** Of the messages that stayed before them. */
  keptIds: string[]
  /** What can be undone once this is not to be restored. */
  undoStack: UndoStep[]
  /** The requests of the turns whose files went back too. */
  takenBackIds?: string[]
  /** A restored checkpoint took those back, and only undoing that brings them again. */
  isOfCheckpoint?: boolean
}

interface Conversation {
  currentSessionId: string | null
  /** Empty until the first save or a rename. */
  currentSessionTitle: string
  sessionProject: SessionProject | null
  chatMessages: DisplayMessage[]
  undoStack: UndoStep[]
  redoStack: RedoStep[]
  rewindBarrier: RewindBarrier | null
}

interface AiState extends Conversation {
  /** Rises whenever another conversation comes on screen; what belongs to one is keyed or reset by it. */
  conversationEpoch: number
  sessions: ChatSessionSummary[]
}

const NO_CONVERSATION: Conversation = {
  currentSessionId: null,
  currentSessionTitle: '',
  sessionProject: null,
  chatMessages: [],
  undoStack: [],
  redoStack: [],
  rewindBarrier: null,
}

export const aiStore = makeStore<AiState>(() => ({
  ...NO_CONVERSATION,
  conversationEpoch: 0,
  sessions: [],
}))

/** Puts a conversation on screen, by default an empty one. Nothing of the one before stays. */
export function showConversation(conversation: Partial<Conversation> = {}): void {
  aiStore.setState((state) => ({
    ...NO_CONVERSATION,
    ...conversation,
    conversationEpoch: state.conversationEpoch + 1,
  }))
}

/** The listener gets the conversation that has left the screen. */
export function onConversationSwitch(listener: (left: Conversation) => void): () => void {
  return aiStore.subscribe(
    (now, before) => now.conversationEpoch !== before.conversationEpoch && listener(before),
  )
}

/**
 * Gives the conversation an id if it has none of its own: the one of a scheduled run goes when its task does. From now on
 * it belongs to the project of the turn, by default the open one.
 */
export function ensureSessionId(sessionProject = currentProjectInfo()): string {
  const { currentSessionId: id } = aiStore.getState()
  const currentSessionId = id && !isScheduledSessionId(id) ? id : newSessionId()
  aiStore.setState({ currentSessionId, sessionProject })
  return currentSessionId
}

export function currentProjectInfo(): SessionProject | null {
  const { project } = editorStore.getState()
  return project && { path: project.path, type: project.projectType || 'generic' }
}

/** Takes messages out of the chat or puts some back. What the core process knows of them follows. */
export function changeMessages(
  chatMessages: DisplayMessage[],
  change: Partial<Conversation> = {},
  replacedBy?: string,
): void {
  const { currentSessionId, currentSessionTitle, chatMessages: before } = aiStore.getState()
  const hasOwnTitle = currentSessionTitle !== titleOf(before)
  aiStore.setState({
    ...change,
    chatMessages,
    ...(!hasOwnTitle && { currentSessionTitle: titleOf(chatMessages) }),
  })
  const left = missingFrom(chatMessages, before).map((message) => {
    // With its skills and attachments, as the search knows it.
    const [sent] = chatToProviderMessages([message])
    return { id: message.id, role: message.role, content: sent?.content ?? '' }
  })
  const returned = idsOf(missingFrom(before, chatMessages))
  if (!currentSessionId || left.length + returned.length === 0) return
  const plan = planOf(chatMessages)
  bridge.ai.followMessages(currentSessionId, left, returned, plan, replacedBy).catch(ignoreFailure)
}

/** The title of a conversation that the user has not named. */
export function titleOf(chat: DisplayMessage[]): string {
  const request = chat.find(isRequest)?.content ?? ''
  return request.length > MAX_TITLE_CHARS ? `${cutText(request, MAX_TITLE_CHARS)}...` : request
}

/** What undo and redo cannot follow. */
export const NO_STEPS = { undoStack: [], redoStack: [] }

export const planOf = (chat: DisplayMessage[]): ActivePlan | undefined =>
  chat.findLast(({ plan }) => plan)?.plan

/** The newest reply takes the plan, and with it the plan leaves the chat. */
export function withPlan(chat: DisplayMessage[], plan: ActivePlan): DisplayMessage[] {
  const newest = chat.findLast(({ role }) => role === 'assistant')
  return chat.map((message) => (message === newest ? { ...message, plan } : message))
}

/** Written by the user; a compaction's summary only has their role. */
export const isRequest = (message: DisplayMessage): boolean => message.role === 'user' && !message._isSummary

export const idsOf = (chat: DisplayMessage[]): string[] => chat.map(({ id }) => id)

function missingFrom(chat: DisplayMessage[], others: DisplayMessage[]): DisplayMessage[] {
  const ids = new Set(idsOf(chat))
  return others.filter(({ id }) => !ids.has(id))
}
