/** The buttons that plugins add to the workbench, each addressed as `<plugin id>.<command id>`. */
import type { CommandResult } from '@larkspan/core/types/build.ts'
import type { CapabilityBinding } from '@larkspan/core/types/plugin.ts'
import { sendToPage } from '../bridge/events.ts'
import { pluginManager } from '../plugins/manager.ts'
import { refusal, runBinding } from './runBinding.ts'
import { type ToolArgs, type ToolContext, textArg } from './toolContext.ts'

export async function runCommand(
  qualifiedId: string,
  args: ToolArgs,
  context: ToolContext,
): Promise<CommandResult> {
  // A plugin's id holds no dot; a command's may.
  const [, pluginId = '', commandId = ''] = /^([^.]+)\.(.+)$/.exec(qualifiedId) ?? []
  const manifest = pluginManager.listActiveManifests().find(({ id }) => id === pluginId)
  if (!manifest) return refusal('command.unknown', { qualifiedId })
  const commands = [...(manifest.commands ?? []), ...(manifest.devicePanel?.actions ?? [])]
  const command = commands.find(({ id }) => id === commandId)
  if (!command) return refusal('command.undeclared', { pluginId, commandId })

  if (command.kind === 'open-view') {
    const view = manifest.views?.find(({ id }) => id === command.view)
    if (!view) return refusal('command.undeclaredView', { pluginId, view: textArg(command.view) })
    return { ok: true, openView: { pluginId, view } }
  }

  const { filePattern, transport } = command
  const activeFile = textArg(args.activeFile)
  if (filePattern && !(activeFile && new RegExp(filePattern, 'i').test(activeFile))) {
    return refusal('command.wrongFile', { filePattern })
  }
  if (!transport) return refusal('command.noTransport', { commandId })
  const block = command[transport]
  if (!block) {
    const text = `Error: 插件 ${pluginId} 的工具 ${commandId} 声明 transport ${transport} 但缺少 ${transport} 字段`
    return { ok: false, text }
  }
  const { stdout: _, ...result } = await runBinding({ ...block, transport } as CapabilityBinding, {
    pluginId,
    name: commandId,
    label: qualifiedId,
    args,
    context: { ...context, pluginId },
  })
  // It may have written where the project's watcher does not look, such as into `build`.
  if (transport === 'cli' && result.ok)
    sendToPage('project:fsChanged', { structural: true, changed: [], removed: [] })
  return result
}
