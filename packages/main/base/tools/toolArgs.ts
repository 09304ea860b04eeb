/** Reading a model's arguments, in which numbers may be texts and texts may be anything. */
import { type FailedCall, toolError } from '@larkspan/core/agent/toolError.ts'
import { say } from '../say.ts'
import { type ToolArgs, textArg } from './toolContext.ts'

/** A record or a list counts as missing: no file is to be called "[object Object]". */
export const trimmedArg = (value: unknown): string => (typeof value === 'object' ? '' : textArg(value).trim())

/** The trimmed text. Throws the refusal of an empty one, which the executor turns into the answer. */
export function requiredArg(tool: string, args: ToolArgs, key: string, hint: string): string {
  const text = trimmedArg(args[key])
  if (!text) throw new Error(describeInvalid(tool, say('toolArgs.missing', { key }), hint))
  return text
}

export function invalidArgsError(
  tool: string,
  detail: string,
  hint = say('toolArgs.correctThem'),
): FailedCall {
  return toolError(describeInvalid(tool, detail, hint))
}

export const missingArgError = (tool: string, key: string, hint: string): FailedCall =>
  invalidArgsError(tool, say('toolArgs.missing', { key }), hint)

export const notBooleanError = (tool: string, key: string): FailedCall =>
  invalidArgsError(tool, say('manage.notBoolean', { key }), say('manage.trueOrFalse'))

const describeInvalid = (tool: string, detail: string, hint: string) =>
  say('toolArgs.invalid', { tool, detail, hint })
