/** Whatever a session holds, as the chat shows it: user and assistant messages, each with an id. */
import { isFailedToolResultText } from '@larkspan/core/agent/toolResultFailure.ts'
import { fieldsOf, parseJson } from '@larkspan/core/json/jsonFields.ts'
import type { ChatMessage } from '@larkspan/core/types/chat.ts'
import type { DisplayMessage, SavedMessage, ToolLogEntry } from '@larkspan/core/types/conversation.ts'

const ID_PREFIX_CHARS = 32

/** Older versions kept a reply's steps under another key, and gave messages no id. */
type OlderMessage = Partial<DisplayMessage> &
  Pick<DisplayMessage, 'role'> & { toolSteps?: Omit<ToolLogEntry, 'type'>[] }

export function toDisplayMessages(saved: SavedMessage[], sessionId: string): DisplayMessage[] {
  const isOfModel = saved.some(
    (message) => message.role === 'tool' || message.role === 'system' || 'tool_calls' in message,
  )
  const messages = isOfModel ? foldReplies(saved) : (saved as OlderMessage[])
  return messages.map(({ toolSteps, ...message }, position) => ({
    ...(Array.isArray(toolSteps) && {
      workLog: toolSteps.map((step) => ({ ...step, type: 'tool' as const })),
    }),
    ...message,
    id: message.id || `lm_${sessionId.slice(0, ID_PREFIX_CHARS)}_${position}`,
    content: message.content ?? '',
  }))
}

/** All that lies between two messages of the user becomes one reply, with its calls as steps. */
function foldReplies(messages: ChatMessage[]): OlderMessage[] {
  const folded: (OlderMessage & { workLog?: ToolLogEntry[] })[] = []
  for (const { role, content, tool_calls = [], tool_call_id, failed } of messages) {
    if (role === 'system') continue
    if (role === 'user') {
      folded.push({ role, content: content ?? '' })
      continue
    }
    if (folded.at(-1)?.role !== 'assistant') folded.push({ role: 'assistant', content: '', workLog: [] })
    const reply = folded.at(-1)!
    const steps: ToolLogEntry[] = reply.workLog!
    if (role === 'tool') {
      const step = steps.findLast(({ id }) => id === tool_call_id)
      const summary = content ?? ''
      if (step)
        Object.assign(step, {
          status: 'done',
          summary,
          failed: failed ?? isFailedToolResultText(summary, step.tool),
        })
      continue
    }
    reply.content = [reply.content, content].filter(Boolean).join('\n\n')
    for (const { id, function: call } of tool_calls)
      steps.push({
        type: 'tool',
        id,
        tool: call.name,
        status: 'interrupted',
        args: fieldsOf(parseJson(call.arguments)),
      })
  }
  return folded
}
