/** The text that a `cli` binding answers: the verdict, then the output, parsed and cut as the binding asks. */

import { parseJson } from '@larkspan/core/json/jsonFields.ts'
import { dotGet } from '@larkspan/core/json/nestedRecords.ts'
import { cutText } from '@larkspan/core/text/cutText.ts'
import type { CliBlock } from '@larkspan/core/types/plugin.ts'
import { writeToolOutput } from '@larkspan/engine/results/toolOutput.ts'
import { say } from '../../base/say.ts'
import type { CliRun, FinishedCommand } from './cliDriver.ts'

const DEFAULT_MAX_OUTPUT = 4_000
const DEFAULT_MAX_LINES = 100

export function describeCliRun(run: CliRun, { parse, maxOutput }: CliBlock, pluginId: string): string {
  if ('error' in run) return run.error
  const verdict = verdictOf(run)
  const text = parseOutput(run, parse)
  const limit = maxOutput || DEFAULT_MAX_OUTPUT
  if (text.length <= limit) return `${verdict}\n${text}`
  return `${verdict}\n${cutText(text, limit)}\n... (${say('output.cut', { where: saveWhole(`cli_${pluginId}`, run.output) })})`
}

export const verdictOf = ({ succeeded, code }: FinishedCommand): string =>
  `${succeeded ? 'OK' : 'FAILED'} (exit ${code ?? '?'}):`

/** Saves an output that the answer cuts, and says where it is. */
export function saveWhole(label: string, output: string): string {
  const path = writeToolOutput(label, output)
  return path ? say('output.saved', { n: output.length, path }) : say('output.length', { n: output.length })
}

function parseOutput({ stdout, output }: FinishedCommand, parse: CliBlock['parse']): string {
  const text = output || say('output.none')
  const mode = parse === 'json' ? { type: parse, pick: undefined } : parse
  if (!mode || mode === 'text') return text
  if (mode.type === 'lines') return firstLines(text, mode.limit || DEFAULT_MAX_LINES)
  if (mode.type !== 'json') return text
  // Standard output alone first: a warning on standard error must not turn good JSON into plain text.
  const document = parseJson(stdout) ?? parseJson(output || '{}')
  return document === undefined ? text : pickFrom(document, mode.pick)
}

function firstLines(text: string, limit: number): string {
  const lines = text.split('\n')
  if (lines.length <= limit) return text
  return [...lines.slice(0, limit), say('output.lines', { n: lines.length })].join('\n')
}

export function pickFrom(document: unknown, pick: string | undefined): string {
  if (!pick) return JSON.stringify(document, null, 2)
  const value = dotGet(document, pick)
  if (value === undefined || value === null) return say('output.noField', { pick })
  return typeof value === 'object' ? JSON.stringify(value, null, 2) : String(value)
}
