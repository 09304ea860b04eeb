import type { AgentMode } from '@larkspan/core/types/permissions.ts'
import type { Run } from './Run.ts'

/** Of a run that began in auto mode, the user may want to see the next steps after all. */
export const modeNow = ({ currentMode, options }: Run): AgentMode | undefined =>
  currentMode === 'auto' && options.hasLeftAuto?.() ? 'default' : currentMode
