/** Reading the tool calls of a model, and telling the ones that must not run. */

import { isRecord } from '@larkspan/core/json/isRecord.ts'
import { parseJson } from '@larkspan/core/json/jsonFields.ts'
import type { ToolCall, ToolDef } from '@larkspan/core/types/chat.ts'

/** A call as it came over the wire. */
export interface RawToolCall {
  id: string
  name: string
  argumentText: string
}

/** Arguments are incomplete when they are missing, cut off, no object, or lack a key that the tool requires. */
export function parseToolCallArguments(
  raw: string | undefined,
  toolDef?: ToolDef,
): { args: Record<string, unknown>; incomplete: boolean } {
  const args = parseJson(raw?.trim() ?? '')
  if (!isRecord(args)) return { args: {}, incomplete: true }
  const required = toolDef?.parameters.required ?? []
  return { args, incomplete: required.some((key) => args[key] === undefined || args[key] === null) }
}

/** Some services send no text at all for no arguments; only the finish reason tells that from a call that was cut off. */
export function toToolCall(
  { id, name, argumentText }: RawToolCall,
  tools: readonly ToolDef[],
  finishReason?: string,
): ToolCall {
  const isWhole = Boolean(finishReason) && finishReason !== 'length'
  const toolDef = tools.findLast((tool) => tool.name === name)
  const { args, incomplete } = parseToolCallArguments(argumentText.trim() || (isWhole ? '{}' : ''), toolDef)
  return { ...(id && { id }), name, arguments: args, ...(incomplete && { argumentsIncomplete: true }) }
}
