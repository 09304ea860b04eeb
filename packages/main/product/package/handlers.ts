import { attempt } from '@larkspan/core/result.ts'
import type { SomeHandlers } from '../../base/handlerTypes.ts'
import { validateProjectPath } from '../../workspace/project/trust.ts'
import { computePackageDigest } from './computePackageDigest.ts'

export const packageHandlers = {
  'product:packageDigest': ({ projectPath }) =>
    attempt(() => computePackageDigest(validateProjectPath(projectPath))),
} satisfies SomeHandlers
