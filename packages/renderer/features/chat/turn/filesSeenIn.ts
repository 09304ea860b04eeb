import { PROJECT_EDIT_TOOLS } from '@larkspan/core/agent/toolFacts.ts'
import type { DisplayMessage } from '@larkspan/core/types/conversation.ts'
import { textArgument } from '../activity/toolNames.ts'

const SHOWS_FILE = ['read_file', ...PROJECT_EDIT_TOOLS]

/** The files whose text the model knows from this chat, as its calls name them, each with the time of the last call. */
export function filesSeenIn(chat: readonly DisplayMessage[]): Record<string, number> {
  const seen = chat.flatMap(({ workLog = [], startedAt = 0, durationMs = 0 }) =>
    workLog.flatMap((step) => {
      if (step.type !== 'tool' || step.status !== 'done' || step.failed || !SHOWS_FILE.includes(step.tool))
        return []
      const path = [textArgument(step.args, 'sketch_name'), textArgument(step.args, 'file_path')]
      // Earlier versions have noted only when the whole turn ended.
      return [[path.filter(Boolean).join('/'), step.endedAt ?? startedAt + durationMs]]
    }),
  )
  return Object.fromEntries(seen)
}
