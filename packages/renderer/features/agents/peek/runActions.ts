/** What the user can do with a run that rests. Each throws the text of its failure. */
import { errorText } from '@larkspan/core/result.ts'
import type { DisplayMessage } from '@larkspan/core/types/conversation.ts'
import type { AgentRunRecord } from '@larkspan/core/unattended/agentRun.ts'
import { bridge } from '../../../base/bridge.ts'
import { t } from '../../../base/i18n/text.ts'
import { askToConfirm } from '../../../base/kit/askToConfirm.ts'
import { ignoreFailure } from '../../../base/kit/ignoreFailure.ts'
import { showToast } from '../../../base/kit/showToast.ts'
import { isRequest } from '../../chat/aiStore.ts'
import { loadSessions } from '../../chat/sessions.ts'
import { chatToProviderMessages } from '../../chat/turn/chatToProviderMessages.ts'
import { startAgent } from '../../chat/turn/startAgent.ts'
import { editorStore } from '../../editor/editorStore.ts'
import { leaveWorktree, showWorktree, worktreeStore } from '../../editor/worktreeStore.ts'
import { findModel } from '../../modelAccess/models.ts'
import { openPeek } from '../agentsStore.ts'
import { granted } from '../useRun.ts'

/**
 * The copy is marked as shown only after its project has opened. A failure in any of the three
 * steps leaves through the same catch, so the user reads one message with the cause in it.
 */
export async function openCopy(sessionId: string): Promise<void> {
  try {
    const { path, realWorkspace: realPath } = await granted(bridge.agents.openWorktree(sessionId))
    await editorStore.getState().openProject(await bridge.project.listFiles(path))
    showWorktree({ sessionId, path, realPath })
  } catch (error) {
    throw new Error(t('agents.worktree.openFailed', { msg: errorText(error) }))
  }
  showToast(t('agents.worktree.opened'))
}

/**
 * Leaves the run's copy before the changes are applied, and returns the answer because
 * `PatchReview` needs `remaining` and `skipped`. Skipped files are joined as `path: reason`; when
 * there are none, the toast shows the counts alone.
 */
export async function applyChanges(sessionId: string, paths: string[]) {
  await leaveCopyOf(sessionId)
  const result = await granted(bridge.agents.apply(sessionId, { paths }))
  const detail = result.skipped.map(({ path, reason }) => `${path}: ${reason}`).join('; ')
  const counts = t('agents.peek.applyResult', { n: result.applied, skipped: result.skipped.length })
  showToast(detail ? `${counts} · ${t('agents.peek.applySkipped', { detail })}` : counts)
  return result
}

/**
 * A "no" returns normally and throws nothing, so no error toast follows. The question comes before
 * the copy is left, so declining also leaves the editor as it is.
 */
export async function discardChanges(sessionId: string): Promise<void> {
  if (!(await askToConfirm(t('agents.peek.discard'), t('agents.peek.confirmDiscard')))) return
  await leaveCopyOf(sessionId)
  await granted(bridge.agents.discard(sessionId))
}

/** Starts the same task anew, and shows that run in place of the old one. */
export async function retryRun(run: AgentRunRecord): Promise<void> {
  const { sessionId, prompt, projectPath, mode, modelId, provider, model, isFromChat } = run
  // A local model is looked up by its id and may be gone, which ends the retry before anything has
  // started. For other models the record itself holds enough, and the model's name serves as
  // label.
  const chosen = run.local ? findModel(modelId) : { id: modelId, provider, model, label: model }
  if (!chosen) throw new Error(t('agents.peek.retryLocalMissing'))
  // A run that did not come from the chat starts from its prompt alone.
  const displayMessages = isFromChat ? await requestOf(sessionId) : []
  const messages = chatToProviderMessages(displayMessages)
  // Without messages the spread adds nothing, so both fields are absent rather than empty.
  const task = { prompt, projectPath, mode, ...(messages.length > 0 && { messages, displayMessages }) }
  // The order matters: if the start fails, the old run is neither replaced in the peek nor
  // archived. Archiving comes last, and its failure is ignored because the new run is already
  // under way.
  openPeek(await startAgent(chosen, task))
  showToast(t('agents.peek.retryStarted'))
  await bridge.agents.archive(sessionId).catch(ignoreFailure)
}

/** The conversation up to what the user asked for last. */
async function requestOf(sessionId: string): Promise<DisplayMessage[]> {
  const live = await bridge.agents.messages(sessionId)
  const messages = live.ok ? live.messages : ((await bridge.ai.loadSession(sessionId))?.messages ?? [])
  // Cuts off whatever followed the last request: if that stands at index 2 of four messages, the
  // first three remain. With no request the index is -1, the slice is empty, and `retryRun` falls
  // back to the prompt.
  return messages.slice(0, messages.findLastIndex(isRequest) + 1)
}

/**
 * The sessions are loaded again only after the archiving was granted.
 */
export async function archiveRun(sessionId: string): Promise<void> {
  await granted(bridge.agents.archive(sessionId))
  showToast(t('agents.peek.archived'))
  await loadSessions()
}

/**
 * Acts only if the worktree shown belongs to this run; the copy of another run stays open.
 */
async function leaveCopyOf(sessionId: string): Promise<void> {
  const { view } = worktreeStore.getState()
  if (view?.sessionId === sessionId) await leaveWorktree(view)
}
