/** How a compile or an upload has ended that a plugin's own program or service has done. */
import { resolve } from 'node:path'
import { parseCompileErrors } from '@larkspan/core/sketch/errorParser.ts'
import { cutWithEllipsis } from '@larkspan/core/text/cutText.ts'
import type { CapabilityResult, CompileError, CompileResult } from '@larkspan/core/types/build.ts'
import { isFile } from '@larkspan/system/lookAround.ts'
import { failedBuild, generalError, isError, refusedBuild } from '../arduino/compile/buildResults.ts'
import { whyUploadFailed } from '../arduino/compile/whyUploadFailed.ts'
import type { CliRun, FinishedCommand } from './cliDriver.ts'
import { verdictOf } from './describeCliRun.ts'

type Operation = CompileResult['operation']

const MAX_MESSAGE_LENGTH = 500

export const isUpload = (name: string): boolean => name === 'upload' || name === 'flash'
export const operationOf = (name: string): Operation => (isUpload(name) ? 'upload' : 'compile')

const CANCELLED: CompileResult = { success: false, cancelled: true, errors: [], outputLines: [] }

/** Who prints without end has begun: that build has failed. */
const OBSTACLES = { none: 'refused', time: 'timedOut', output: undefined } as const

/** By the exit code of its program. */
export function judgeRun(run: CliRun, operation: Operation, isCancelled: boolean): CompileResult {
  const succeeded = 'succeeded' in run && run.succeeded
  if (isCancelled && !succeeded) return { ...CANCELLED, operation }
  if ('error' in run) {
    const obstacle = OBSTACLES[run.limit ?? 'none']
    return { ...failedBuild(withoutMark(run.error)), obstacle, operation }
  }
  // Why it failed, a program says last.
  const reason = `${verdictOf(run)} ${run.output.slice(run.output.lastIndexOf('\n') + 1)}`.trim()
  const outputLines = [run.output]
  return withReason({ success: succeeded, errors: errorsOf(run), outputLines, operation }, reason)
}

/** By its words, where the plugin gives nothing else. */
export function judgeAnswer(answer: CapabilityResult, operation: Operation): CompileResult {
  const { ok, text = '', error, cancelled, inTerminal } = answer
  if (cancelled) return { ...CANCELLED, operation }
  if (error !== undefined) return { ...refusedBuild(error), operation }
  const outputLines = text.split('\n')
  const errors = parseCompileErrors(text)
  return withReason({ success: ok, inTerminal, errors, outputLines, operation }, withoutMark(text))
}

/** A failure has an error to show: the compiler's, else what the uploader has complained of, else the reason. */
function withReason(result: CompileResult, reason: string): CompileResult {
  const { success, errors, outputLines, operation } = result
  const first = errors.find(isError)
  const isUploads = operation === 'upload' && !first?.file
  if (success || (first && !isUploads)) return result
  const message = (isUploads && whyUploadFailed(outputLines.join('\n'))) || reason
  return { ...result, errors: [generalError(cutWithEllipsis(message, MAX_MESSAGE_LENGTH))] }
}

/** A compiler names its files as seen from where it runs, which need not be the project's folder. */
function errorsOf({ output, cwd }: FinishedCommand): CompileError[] {
  return parseCompileErrors(output).map((error) => {
    const file = resolve(cwd, error.file)
    return isFile(file) ? { ...error, file } : error
  })
}

const withoutMark = (text: string) => text.replace(/^Error:\s*/, '')
