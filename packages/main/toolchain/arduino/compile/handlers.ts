/** The page's requests about builds that are no capabilities. */

import type { SomeHandlers } from '../../../base/handlerTypes.ts'
import { asBuild } from '../../../base/tools/namedBuilds.ts'
import { exportBinary } from './exportBinary.ts'
import { readNamedSource } from './namedSources.ts'

export const buildHandlers = {
  'compile:exportBinary': ({ projectPath, fqbn }) =>
    asBuild({ projectPath }, (build, cancelled) => exportBinary(projectPath, fqbn, build, cancelled)),
  'compile:readSource': ({ path }) => readNamedSource(path),
} satisfies SomeHandlers
