/** The results of builds that did not get as far as a compiler's verdict. */
import { errorText } from '@larkspan/core/result.ts'
import type { CompileError, CompileResult } from '@larkspan/core/types/build.ts'
import { DaemonError } from '@larkspan/grpc/DaemonError.ts'
import { say } from '../../../base/say.ts'

/** Unless told a level, the CLI silences the compiler. All builds say the same, or each would undo the other's work. */
export const WARNING_LEVEL = 'default'

export const cancelledBuild = (output: string[] = []): CompileResult => ({
  success: false,
  cancelled: true,
  errors: [],
  outputLines: [...output, say('build.cancelled')],
})

export const failedBuild = (message: string, output: string[] = []): CompileResult => ({
  success: false,
  errors: [generalError(message)],
  outputLines: [...output, message],
})

/** Thrown where the board is not known, or its core cannot be had. */
export class MissingBoard extends Error {}

/** What was thrown has kept it from beginning. */
export function refusedBuild(reason: unknown): CompileResult {
  const isCutOff = reason instanceof DaemonError && reason.isDaemonGone
  const obstacle = reason instanceof MissingBoard ? 'noBoard' : isCutOff ? 'disconnected' : 'refused'
  return { ...failedBuild(errorText(reason)), obstacle }
}

export const generalError = (message: string): CompileError => ({
  file: '',
  line: 0,
  column: 0,
  message,
  category: 'error',
})
export const isError = ({ category }: CompileError) => category === 'error'
