/** Saved chats, their compaction, what is remembered of them, and their plan documents. */
import { SaveReceiver } from '@larkspan/core/agent/changedMessages.ts'
import { estimateMessages } from '@larkspan/core/agent/estimateTokens.ts'
import { attempt } from '@larkspan/core/result.ts'
import type { CreditsUpdate } from '@larkspan/core/types/account.ts'
import type { StreamChunk } from '@larkspan/core/types/chat.ts'
import type { DisplayMessage } from '@larkspan/core/types/conversation.ts'
import { fileChangeTracker } from '@larkspan/engine/changes/FileChangeTracker.ts'
import { effectiveContextWindow } from '@larkspan/engine/context/contextWindow.ts'
import { extractSessionMemory, type MemoryModel } from '@larkspan/engine/memory/extractSessionMemory.ts'
import { planStore } from '@larkspan/engine/plans/planStore.ts'
import { isFile } from '@larkspan/system/lookAround.ts'
import { getAccountToken } from '../../account/accountSession.ts'
import { desktop } from '../../base/desktop.ts'
import { sendToPage } from '../../base/events.ts'
import type { SomeHandlers } from '../../base/handlerTypes.ts'
import { say } from '../../base/say.ts'
import { cancelPendingRun } from '../chat/withSessionTurn.ts'
import { askBriefly } from '../models/askBriefly.ts'
import { getCurrentProvider, getQuickProvider } from '../models/currentProvider.ts'
import { chosenCustomModel } from '../models/followCustomModels.ts'
import { hostedModel, ownKeyModel } from '../models/TurnModel.ts'
import {
  deleteSessionFully,
  listChatSessions,
  openChatSession,
  renameChatSession,
  saveChatSession,
} from './chatSessions.ts'
import { planArtifactPath, readPlanArtifact, writePlanArtifact } from './planArtifact.ts'
import { reviseChatSession } from './reviseChatSession.ts'
import { sessionsFolder } from './sessionFiles.ts'

const received = new SaveReceiver<DisplayMessage>()

export const sessionHandlers = {
  'ai:saveSession': ({ sessionId, messages, part, projectPath, projectType, plan, ...chat }) =>
    saveChatSession({
      ...chat,
      messages: part ? received.put(messages, part) : messages,
      id: sessionId,
      projectPath: projectPath || null,
      projectType: projectType || null,
      plan: plan ?? null,
      timestamp: Date.now(),
    }),
  'ai:reviseSession': ({ sessionId, ops }) =>
    attempt(() => {
      reviseChatSession(sessionId, ops)
      return {}
    }),
  'ai:loadSessions': listChatSessions,
  'ai:loadSession': async ({ sessionId }) => {
    await fileChangeTracker.untilStill()
    return openChatSession(sessionId)
  },
  'ai:renameSession': ({ sessionId, title }) => ({ ok: renameChatSession(sessionId, title) }),
  'ai:deleteSession': async ({ sessionId }) => {
    // The end of a running turn would write down again what it did and said.
    await cancelPendingRun(sessionId)
    await fileChangeTracker.untilStill()
    deleteSessionFully(sessionId)
  },

  'ai:compactPreview': async ({ messages, keepTurns, hostedModel: hosted }) => {
    const own = getQuickProvider()
    const model = hosted ? hostedModel(hosted.provider, hosted.model) : own && ownKeyModel(own)
    const by = model && { model, onChunk: ({ credits }: StreamChunk) => credits && onCredits(credits) }
    return (await import('./previewCompaction.ts')).previewCompaction(messages, keepTurns, by)
  },
  'ai:estimateContext': ({ messages, modelLabel }) => ({
    estimatedTokens: estimateMessages(messages),
    maxTokens: effectiveContextWindow(modelLabel, chosenCustomModel()),
  }),
  'ai:extractMemory': ({ sessionId }) =>
    attempt(async () => ({ count: await extractSessionMemory(sessionId, memoryModel(), sessionsFolder()) })),

  'ai:planArtifactRead': ({ sessionId }) =>
    attempt(() => ({
      path: planArtifactPath(required(sessionId)),
      content: readPlanArtifact(sessionId) ?? null,
    })),
  'ai:planArtifactReveal': ({ sessionId }) =>
    attempt(async () => {
      const path = planArtifactPath(required(sessionId))
      if (!isFile(path)) throw new Error(say('session.noPlanDocument'))
      await desktop().showInFolder(path)
      return { path }
    }),
  'ai:planDraftUpdate': ({ sessionId, plan }) => attempt(() => updatePlanDraft(required(sessionId), plan)),
  'ai:planSkipOpenSteps': ({ sessionId }) => planStore.skipOpenSteps(sessionId),
} satisfies SomeHandlers

function required(sessionId: string): string {
  if (!sessionId) throw new Error(say('session.noId'))
  return sessionId
}

async function updatePlanDraft(sessionId: string, text: string) {
  const updated = planStore.updatePlanDraft(sessionId, text)
  if (!updated.ok) throw new Error(updated.error)
  const { id: planId, title, steps, batches } = updated.plan
  const payload = { plan: text, planId, title, steps, batches, progress: planStore.toProgress(sessionId) }
  const written = await attempt(() => ({ path: writePlanArtifact(sessionId, text) }))
  return written.ok ? { path: written.path, payload } : { path: null, warning: written.error, payload }
}

/** No turn of the chat has spent them. */
const onCredits = (credits: CreditsUpdate) =>
  sendToPage('ai:onAgentStream', { content: '', done: false, credits, turnId: 'memory' })

/** The user's own model, else a cheap hosted one. */
function memoryModel(): MemoryModel | undefined {
  const provider = getCurrentProvider()
  if (provider || !getAccountToken()) return provider
  const hosted = hostedModel('deepseek', 'deepseek-flash')
  return {
    chat: async (messages) => ({
      content: await askBriefly(hosted, { messages, onCredits }),
    }),
  }
}
