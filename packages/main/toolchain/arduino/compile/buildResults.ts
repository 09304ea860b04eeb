/** The results of builds that did not get as far as a compiler's verdict. */
import type { CompileError, CompileResult } from '@larkspan/core/types/build.ts'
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

export const refusedBuild = (message: string): CompileResult => ({ ...failedBuild(message), refused: true })

export const generalError = (message: string): CompileError => ({
  file: '',
  line: 0,
  column: 0,
  message,
  category: 'error',
})
export const isError = ({ category }: CompileError) => category === 'error'
