/** What a step's result says, whichever way it was recorded. */
import { isFailedToolResultText } from '@larkspan/core/agent/toolResultFailure.ts'
import { cutText } from '@larkspan/core/text/cutText.ts'
import { UNCHANGED_FILE } from '@larkspan/core/types/chat.ts'
import type { ToolLogEntry } from '@larkspan/core/types/conversation.ts'
import type { Translate } from '../../../base/i18n/text.ts'
import { withoutPluginPrefix } from './toolLooks.ts'
import { textArgument } from './toolNames.ts'

/**
 * Reads a step's outcome from its structured render where there is one, and otherwise from its
 * summary text. Failure, terminal output and the one-line result all draw on the same text, which
 * is empty unless the step is done or was left undone with a summary. This pattern recovers the
 * exit code and the output from that text: "CMD FAILED (exit 2):" followed by a line "no rule"
 * gives 2 and "no rule".
 */
const COMMAND_RESULT = /CMD (?:OK|FAILED) \(exit (\d+)\):?\n?([\s\S]*)/
const MAX_FIRST_LINE_CHARS = 80

export interface TerminalResult {
  command: string
  exitCode?: number
  output: string
}

/** The user has said something in place of a yes or no, to this call or to one before it. */
export const isLeftUndone = (step: ToolLogEntry): boolean =>
  step.status === 'interrupted' && Boolean(step.summary)

export const outputOf = (step: ToolLogEntry): string =>
  step.status === 'done' || isLeftUndone(step) ? (step.summary ?? '') : ''

/**
 * The most explicit record wins: the stored flag, then the terminal's own verdict, then an error
 * render, and last the wording of the text. An unfinished step never counts as failed.
 */
export function isFailedStep(step: ToolLogEntry): boolean {
  if (step.status !== 'done') return false
  if (step.failed !== undefined) return step.failed
  if (step.render?.kind === 'terminal') return !step.render.ok
  return step.render?.kind === 'error' || isFailedToolResultText(outputOf(step), step.tool)
}

export function terminalResultOf(step: ToolLogEntry): TerminalResult | undefined {
  if (step.render?.kind === 'terminal') return step.render
  // Holds false for other tools and null for text that does not match; both mean there is no
  // terminal result.
  const found = withoutPluginPrefix(step.tool) === 'terminal' && COMMAND_RESULT.exec(outputOf(step))
  if (!found) return undefined
  return { command: textArgument(step.args, 'command'), exitCode: Number(found[1]), output: found[2]! }
}

/** The result of a finished step in one line; empty when there is nothing to say. */
export function resultLineOf(step: ToolLogEntry, t: Translate): string {
  const terminal = terminalResultOf(step)
  if (terminal) {
    return t(isFailedStep(step) ? 'ai.step.exitFailed' : 'ai.step.exit', { code: terminal.exitCode ?? '?' })
  }
  const { render } = step
  // Terminal renders have returned above. A missing render, or a kind without a case, falls
  // through to the text.
  switch (render?.kind) {
    case 'file':
      return render.lineCount === UNCHANGED_FILE
        ? t('ai.step.unchanged')
        : t('ai.step.readLine', { n: render.lineCount ?? '?' })
    case 'list':
      return t('ai.step.listItems', { n: render.items.length })
    case 'error':
      return t('ai.step.failed')
    case 'meta':
      return render.title || render.detail
    case 'image':
      return t('ai.step.imagePreview')
  }
  // Skips leading blank space and stops at the line's end, so a blank line followed by "  ok"
  // gives "ok".
  const line = outputOf(step).match(/\S.*/)?.[0] ?? ''
  return line.length > MAX_FIRST_LINE_CHARS ? `${cutText(line, MAX_FIRST_LINE_CHARS)}...` : line
}
