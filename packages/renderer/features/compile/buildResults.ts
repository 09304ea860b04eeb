/** The page's own words on how a build has ended. */
import { ofCategory } from '@larkspan/core/sketch/errorParser.ts'
import type { CompileResult } from '@larkspan/core/types/build.ts'

const NOTHING = { success: false, errors: [], outputLines: [] }
export const CANCELLED_RESULT: CompileResult = { ...NOTHING, cancelled: true }
/** Of a request that the core has not answered. */
export const LOST_RESULT: CompileResult = { ...NOTHING, obstacle: 'disconnected' }

export const firstError = (result: CompileResult) => ofCategory(result.errors, 'error')[0]

/** Puts another error in the place of those that the result has. */
export const withError = (result: CompileResult, message: string): CompileResult => ({
  ...result,
  errors: [{ file: '', line: 0, column: 0, message, category: 'error' }],
})

/** An uploader can report its failure before there is a result. */
export function headlineKey(result: CompileResult | null) {
  if (!result) return 'compile.failed'
  const { success, cancelled, inTerminal, operation, obstacle } = result
  if (inTerminal) return 'compile.inTerminal'
  if (operation === 'upload') {
    if (success) return 'compile.uploaded'
    return cancelled ? 'compile.uploadCancelled' : 'compile.uploadFailed'
  }
  if (success) return 'compile.success'
  if (cancelled) return 'compile.cancelled'
  return obstacle ? (`compile.${obstacle}` as const) : 'compile.failed'
}
