/**
 * A plain "continue" takes up an approved plan whose work has stopped, as the button for that does: with any other request
 * the plan would be left open, and wait for another approval in plan mode.
 */
import type { ChatMessage } from '@larkspan/core/types/chat.ts'
import { planStore } from '@larkspan/engine/plans/planStore.ts'

/** Not "Go ahead", which may agree to something new. */
const GO_ON =
  /^(?:please )?(?:continue|go on|carry on|keep going|wrap (?:it )?up)(?: with the plan)?(?:,? please)?[.!]*$|^请?(?:继续|接着|收尾)(?:做|执行(?:计划)?|完成)?吧?[。！]*$/i

export function takeUpPlan(messages: ChatMessage[], sessionId = ''): ChatMessage[] {
  const isUnfinished =
    planStore.isStillApproved(sessionId) && planStore.getPlan(sessionId)?.status !== 'completed'
  if (!isUnfinished || !asksToGoOn(messages.at(-1))) return messages
  // Also the earlier ones, since none of them is the task.
  return messages.map((message) => (asksToGoOn(message) ? { ...message, goesOn: true } : message))
}

const asksToGoOn = ({ role, content }: Partial<ChatMessage> = {}) =>
  role === 'user' && GO_ON.test(content?.trim() ?? '')
