/** The page's one request for a build that is not a capability. */
import type { SomeHandlers } from '../../../base/handlerTypes.ts'
import { exportBinary } from './exportBinary.ts'

export const buildHandlers = {
  'compile:exportBinary': ({ projectPath, fqbn }) => exportBinary(projectPath, fqbn),
} satisfies SomeHandlers
