/** How the engine speaks to the model: as the user, but never twice in a row, which strict services refuse. */
import { cutText } from '@larkspan/core/text/cutText.ts'
import type { ChatMessage } from '@larkspan/core/types/chat.ts'
import type { InjectionKind } from './notes.ts'
import type { Run } from './Run.ts'
import { historyMsg, ignoringFailure } from './report.ts'

const DETAIL_CHARS = 300

/** `answer` is the text that the note objects to; it stands before the note, so that the model can take it up. */
export function injectUserMsg(run: Run, kind: InjectionKind, note: string, answer = ''): void {
  if (answer.trim()) {
    const message: ChatMessage = { role: 'assistant', content: answer }
    run.msgs.push(message)
    historyMsg(run, message)
  }
  if (!extendClosingUserMessage(run, note)) run.msgs.push({ role: 'user', content: note })
  run.injections.push({ kind, turn: run.turn })
  ignoringFailure(() => run.options.onInjection?.({ kind, detail: cutText(note, DETAIL_CHARS) }))
}

/** Adds a paragraph to the user message with which the conversation ends; false when it ends otherwise. */
export function extendClosingUserMessage(run: Run, text: string): boolean {
  const last = closingUserMessage(run)
  if (!last) return false
  // A copy, because the host may still hold the message as it was sent.
  const extended = { ...last, content: `${last.content ?? ''}\n\n${text}` }
  run.msgs[run.msgs.lastIndexOf(last)] = extended
  if (run.request?.holder === last) run.request.holder = extended
  return true
}

/** The turns in which notes of these kinds were given. */
export function turnsTold(run: Run, ...kinds: InjectionKind[]): number[] {
  return run.injections.filter(({ kind }) => kinds.includes(kind)).map(({ turn }) => turn)
}

/** The plan and the recent reads may stand after it, but they are no part of the conversation. */
function closingUserMessage(run: Run): ChatMessage | undefined {
  const last = run.msgs.findLast(({ role }) => role !== 'system')
  return last?.role === 'user' ? last : undefined
}
