/** Brings whatever a tool returned into the one form that the rest of a turn handles. */
import { toolError } from '@larkspan/core/agent/toolError.ts'
import { isFailedToolResultText } from '@larkspan/core/agent/toolResultFailure.ts'
import { agentText } from '@larkspan/core/i18n/agentTexts.ts'
import { isRecord } from '@larkspan/core/json/isRecord.ts'
import type { ToolDef, ToolRender } from '@larkspan/core/types/chat.ts'

export interface NormalizedToolResult {
  text: string
  failed: boolean
  isLasting?: boolean
  render?: ToolRender
  addTools?: ToolDef[]
  onCut?: () => void
}

const RENDER_KINDS = new Set<unknown>(['file', 'terminal', 'list', 'error', 'meta', 'image'])

/**
 * The one place that decides whether a call has failed: by the tool's own word, else by its text. A bad card is
 * dropped and the text kept; a value without a text becomes a failure that the model can read.
 */
export function normalizeToolResult(raw: unknown, tool: string): NormalizedToolResult {
  if (typeof raw === 'string') return { text: raw, failed: isFailedToolResultText(raw, tool) }
  if (!isRecord(raw) || typeof raw.text !== 'string') return toolError(agentText('call.badOutput'))
  const { onCut } = raw
  return {
    text: raw.text,
    failed: typeof raw.failed === 'boolean' ? raw.failed : isFailedToolResultText(raw.text, tool),
    ...(raw.isLasting === true && { isLasting: true }),
    ...(isToolRender(raw.render) && { render: raw.render }),
    ...(Array.isArray(raw.addTools) && { addTools: raw.addTools }),
    ...(typeof onCut === 'function' && { onCut: () => onCut() }),
  }
}

function isToolRender(render: unknown): render is ToolRender {
  if (!isRecord(render) || !RENDER_KINDS.has(render.kind)) return false
  return render.kind !== 'image' || (typeof render.path === 'string' && render.path !== '')
}
