/** The chat's own turn, as the inbox lists it. */
import { cutText } from '@larkspan/core/text/cutText.ts'
import { type AgentPendingDecision, describeCall } from '@larkspan/core/unattended/agentRun.ts'
import { aiStore } from '../chat/aiStore.ts'
import { changesOnCard } from '../chat/turn/changesReview.ts'
import { turnStore } from '../chat/turn/turnStore.ts'

const MAX_DETAIL_CHARS = 200

export interface ForegroundRun {
  sessionId: string
  title: string
  /**
   * Empty when the conversation has no project.
   */
  projectPath: string
  /** "done" only while a failure is on its card. */
  phase: 'needs_input' | 'working' | 'review' | 'done'
  /**
   * Set only in the phase needs_input.
   */
  waiting?: AgentPendingDecision['kind']
  detail: string
  /**
   * Set only in the phase review.
   */
  fileCount?: number
  updatedAt: number
}

/** Nothing while the chat is at rest. */
export function foregroundRun(): ForegroundRun | undefined {
  // A turn without a session id is not listed, as the row needs one to open the conversation.
  const { currentSessionId: sessionId, currentSessionTitle: title, sessionProject } = aiStore.getState()
  const doing = currentPhase()
  if (!sessionId || !doing) return undefined
  // Must be written after the spread of doing below, which carries the uncut text under the same
  // name.
  const detail = cutText(doing.detail, MAX_DETAIL_CHARS)
  return {
    ...doing,
    sessionId,
    title,
    projectPath: sessionProject?.path ?? '',
    detail,
    updatedAt: Date.now(),
  }
}

/**
 * False for no run at all, and for one that is only waiting for review or has failed.
 */
export const isForegroundBusy = (run?: ForegroundRun): boolean =>
  run?.phase === 'working' || run?.phase === 'needs_input'

/**
 * The first match wins, so the order is the priority. A turn that is still running but has a
 * pending tool counts as needs_input, not as working.
 */
function currentPhase(): Pick<ForegroundRun, 'phase' | 'waiting' | 'detail' | 'fileCount'> | undefined {
  const turn = turnStore.getState()
  const { pendingTool, pendingPlan, pendingQuestion, running, progress = '', error } = turn
  const phase = 'needs_input'
  if (pendingTool) return { phase, waiting: 'tool', detail: describeCall(pendingTool.tool, pendingTool.args) }
  if (pendingPlan) return { phase, waiting: 'plan', detail: pendingPlan.plan }
  if (pendingQuestion)
    return { phase, waiting: 'question', detail: pendingQuestion.questions[0]?.question ?? '' }
  if (running) return { phase: 'working', detail: progress }
  // Looked at only once the turn has stopped. Changed files come before an error, so a failed turn
  // that left changes is listed for review, and as done only without them.
  const fileCount = changesOnCard(turn, aiStore.getState().chatMessages).length
  if (fileCount > 0) return { phase: 'review', detail: '', fileCount }
  return error && { phase: 'done', detail: error.message }
}
