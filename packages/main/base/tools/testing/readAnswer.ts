import type { ToolCallResult } from '@larkspan/core/types/chat.ts'
import { normalizeToolResult } from '@larkspan/engine/results/normalizeToolResult.ts'

/** For tests: the text that the model would read. A failure that is only worded as one fails the test. */
export function readAnswer(tool: string, answer: ToolCallResult): string {
  const { text, failed } = normalizeToolResult(answer, tool)
  if (!failed && text.startsWith('Error: ')) throw new Error(`${tool} should answer a toolError: ${text}`)
  return text
}
