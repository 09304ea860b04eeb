import { isAbsolute, resolve } from 'node:path'
import { getToolOutputsDir, isManagedOutputPath } from '@larkspan/engine/results/toolOutput.ts'
import { validateWithin } from '@larkspan/system/pathGuard.ts'
import type { ToolRun } from '../../../base/tools/ToolRun.ts'

/** Also of a saved tool output, and of what the user has attached. Throws for anything else outside the workspace. */
export function readablePath(written: string, run: ToolRun): string {
  if (!isAbsolute(written)) return run.resolvePath(written)
  if (isManagedOutputPath(written)) return validateWithin(getToolOutputsDir(), written)
  return run.pickedFiles?.has(written) ? resolve(written) : run.resolvePath(written)
}
