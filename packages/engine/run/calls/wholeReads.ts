/** Which texts of files the model still has before it. A host may answer that a file has not changed since it was read. */
import { type ToolCall, type ToolRender, UNCHANGED_FILE } from '@larkspan/core/types/chat.ts'
import { actionKey } from '../budget/actionKey.ts'
import type { Run } from '../Run.ts'

type Reading = Pick<ToolCall, 'name' | 'arguments'>

export const isUnchangedFile = (render?: ToolRender): boolean =>
  render?.kind === 'file' && render.lineCount === UNCHANGED_FILE

/** `content` is the message that holds the whole page. */
export function noteWholeRead({ wholeReads }: Run, call: Reading, content: string): void {
  wholeReads.set(pageOf(call), content)
}

/** False once that message was cut or folded away. */
export function isInSight({ wholeReads, msgs }: Run, call: Reading): boolean {
  const content = wholeReads.get(pageOf(call))
  return content !== undefined && msgs.some((message) => message.content === content)
}

const pageOf = ({ name, arguments: { force: _force, ...page } }: Reading) => actionKey(name, page)
