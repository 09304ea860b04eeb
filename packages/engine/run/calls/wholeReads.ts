/** Which texts of files the model still has before it. A host may answer that a file has not changed since it was read. */
import { type ToolCall, type ToolRender, UNCHANGED_FILE } from '@larkspan/core/types/chat.ts'
import { actionKey } from '../budget/actionKey.ts'
import type { Run } from '../Run.ts'
import { PROACTIVE_SHARE, usedShare } from '../windowUse.ts'

type Reading = Pick<ToolCall, 'name' | 'arguments'>

export const isUnchangedFile = (render?: ToolRender): boolean =>
  render?.kind === 'file' && render.lineCount === UNCHANGED_FILE

/** `content` is the message that holds the whole page. */
export function noteWholeRead({ wholeReads }: Run, call: Reading, content: string): void {
  wholeReads.set(pageOf(call), content)
}

/** False once that message was cut or folded away, and where it may be before the model is asked again. */
export function isInSight(run: Run, call: Reading): boolean {
  const { wholeReads, msgs } = run
  const content = wholeReads.get(pageOf(call))
  if (usedShare(run) > PROACTIVE_SHARE) return false
  return content !== undefined && msgs.some((message) => message.content === content)
}

const pageOf = ({ name, arguments: { force: _force, ...page } }: Reading) => actionKey(name, page)
