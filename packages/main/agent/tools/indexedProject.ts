import type { ToolRun } from '../../base/tools/ToolRun.ts'

/** The folder under which the index knows the run's project: the user's own, never a copy. Empty without a project. */
export const indexedProject = ({ realProjectPath, scope }: ToolRun): string =>
  realProjectPath || scope.projectPath.trim()
