/** Reading the tool calls of a model, and telling the ones that must not run. */

import { isRecord } from '@larkspan/core/json/isRecord.ts'
import { type Fields, fieldsOf, firstText, parseJson } from '@larkspan/core/json/jsonFields.ts'
import type { ToolCall, ToolDef } from '@larkspan/core/types/chat.ts'

/** The chat that holds a call is nested some levels deeper, and could not be saved and read again beyond 500. */
const MAX_ARGUMENT_DEPTH = 400

/** A call as it came over the wire. */
export interface RawToolCall {
  id: string
  name: string
  argumentText: string
}

/** Arguments are incomplete when they are missing, cut off, no object, nested too deeply, or lack a required key. */
export function parseToolCallArguments(
  raw: string | undefined,
  toolDef?: ToolDef,
): { args: Record<string, unknown>; incomplete: boolean } {
  const args = parseJson(raw?.trim() ?? '')
  if (!isRecord(args)) return { args: {}, incomplete: true }
  unpackNested(args, fieldsOf(toolDef?.parameters.properties))
  if (isDeeper(args, MAX_ARGUMENT_DEPTH)) return { args: {}, incomplete: true }
  return { args, incomplete: missingKeys(args, toolDef).length > 0 }
}

export function missingKeys(args: Fields, toolDef?: ToolDef): string[] {
  return (toolDef?.parameters.required ?? []).filter((key) => args[key] === undefined || args[key] === null)
}

/** Many models send a list or a record as a text that holds it. */
function unpackNested(args: Fields, properties: Fields): void {
  for (const [key, value] of Object.entries(args)) {
    const { type } = fieldsOf(properties[key])
    const nested = typeof value === 'string' && /^(?:array|object)$/.test(firstText(type)) && parseJson(value)
    if (type === 'array' ? Array.isArray(nested) : isRecord(nested)) args[key] = nested
  }
}

const isDeeper = (value: unknown, levels: number): boolean =>
  typeof value === 'object' &&
  value !== null &&
  (levels === 0 || Object.values(value).some((item) => isDeeper(item, levels - 1)))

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
