/** The internal method by which a plugin's tool tells a model where that plugin's toolchain is installed. */
import { say } from '../../base/say.ts'
import type { InternalMethod } from '../../base/tools/toolContext.ts'
import { getToolchainStatus } from './detect.ts'

export const toolchainStatusTool: InternalMethod = (_args, { pluginId }) => {
  if (!pluginId) return `Error: ${say('toolchain.noPluginId')}`
  const { detected, active, available } = getToolchainStatus(pluginId)
  if (!detected || !active) return say('toolchain.notDetected')
  const { path, toolsPath, pythonEnvPath, version } = active
  return JSON.stringify(
    { detected, path, toolsPath, pythonEnvPath, version, available: available.length },
    null,
    2,
  )
}
