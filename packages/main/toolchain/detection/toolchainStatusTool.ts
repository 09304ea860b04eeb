/** The internal method by which a plugin's tool tells a model where that plugin's toolchain is installed. */
import type { InternalMethod } from '../../base/tools/toolContext.ts'
import { getToolchainStatus } from './detect.ts'

export const toolchainStatusTool: InternalMethod = async (_args, { pluginId }) => {
  if (!pluginId) return 'Error: 缺少工具链插件标识'
  const { detected, active, available } = await getToolchainStatus(pluginId)
  if (!detected || !active) return '未检测到工具链（请在插件的「目标与工具链」视图检测或手动指定路径）'
  const { path, toolsPath, pythonEnvPath, version } = active
  return JSON.stringify(
    { detected, path, toolsPath, pythonEnvPath, version, available: available.length },
    null,
    2,
  )
}
