/** Brings whatever a tool returned into the one form that the rest of a turn handles. */

import { isRecord } from '@larkspan/core/json/isRecord.ts'
import type { ToolDef, ToolRender } from '@larkspan/core/types/chat.ts'

export interface NormalizedToolResult {
  text: string
  render?: ToolRender
  addTools?: ToolDef[]
}

const RENDER_KINDS = new Set<unknown>(['file', 'terminal', 'list', 'error', 'meta', 'image'])
const INVALID_OUTPUT =
  'Error: INVALID_TOOL_OUTPUT — 工具返回了非字符串且非 {text, render} 结构的无效结果。请修正工具实现后重试。'

/** A bad card is dropped and the text kept; a value without a text becomes a failure that the model can read. */
export function normalizeToolResult(raw: unknown): NormalizedToolResult {
  if (typeof raw === 'string') return { text: raw }
  if (!isRecord(raw) || typeof raw.text !== 'string') return { text: INVALID_OUTPUT }
  return {
    text: raw.text,
    ...(isToolRender(raw.render) && { render: raw.render }),
    ...(Array.isArray(raw.addTools) && { addTools: raw.addTools }),
  }
}

function isToolRender(render: unknown): render is ToolRender {
  if (!isRecord(render) || !RENDER_KINDS.has(render.kind)) return false
  return render.kind !== 'image' || (typeof render.path === 'string' && render.path !== '')
}
