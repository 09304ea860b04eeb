import type { CallTarget } from '@larkspan/core/types/turn.ts'
import { isInside, isSameFile } from '../../editor/paths.ts'

/** Whether a call would reach out of the open project. The user may have another one open than the agent. */
export const isBesideProject = (openPath: string, { path, isOutside, projectPath }: CallTarget): boolean =>
  isSameFile(openPath, projectPath) ? isOutside : !isInside(openPath, path)
