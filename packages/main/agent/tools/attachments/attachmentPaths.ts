/** Which pictures and documents the agent may read: those of the workspace, and those that the user has picked. */
import { resolve } from 'node:path'
import { isManagedOutputPath } from '@larkspan/engine/results/toolOutput.ts'
import { asCompared } from '@larkspan/system/pathGuard.ts'
import type { ToolRun } from '../../../base/tools/ToolRun.ts'

/** The one full path that is both checked and read. */
export const fullPathOf = (path: string, { scope }: ToolRun): string => resolve(scope.workspacePath, path)

export function isAttachmentPathAllowed(fullPath: string, run: ToolRun): boolean {
  try {
    return run.pickedFiles?.has(fullPath) || run.resolvePath(fullPath) === fullPath
  } catch {
    return false // it lies outside, or a link leads there
  }
}

/** Among the saved outputs, the only pictures are those out of the user's PDFs. */
export const isUserProvidedImage = (fullPath: string, run: ToolRun): boolean =>
  [run.scope.workspacePath, run.scope.projectPath].some((folder) =>
    run.userImagePaths?.some((path) => asCompared(resolve(folder, path)) === asCompared(fullPath)),
  ) ||
  run.pickedFiles?.has(fullPath) ||
  isManagedOutputPath(fullPath)
