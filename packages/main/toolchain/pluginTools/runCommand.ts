/** The buttons that plugins add to the workbench, each addressed as `<plugin id>.<command id>`. */
import type { CommandResult } from '@larkspan/core/types/build.ts'
import { type ToolArgs, type ToolContext, textArg } from '../../base/tools/toolContext.ts'
import { pluginManager } from '../plugins/manager.ts'
import { dispatchTool } from './dispatchTool.ts'
import { refusal } from './runBinding.ts'
import { withSelectorKeys } from './withSelectorKeys.ts'

/**
 * Splits the id at its first dot: `esp.flash.all` means the command `flash.all` of the plugin
 * `esp`. An id without a dot leaves both parts empty. The plugin must be active, not just
 * installed.
 */
export async function runCommand(
  qualifiedId: string,
  args: ToolArgs,
  context: ToolContext,
): Promise<CommandResult> {
  // A plugin's id holds no dot; a command's may.
  const [, pluginId = '', commandId = ''] = /^([^.]+)\.(.+)$/.exec(qualifiedId) ?? []
  const manifest = pluginManager.getActiveManifest(pluginId)
  if (!manifest) return refusal('command.unknown', { qualifiedId })
  // The manifest's own commands stand first, so one of them wins over a panel action with the same
  // id.
  const commands = [...(manifest.commands ?? []), ...(manifest.devicePanel?.actions ?? [])]
  const command = commands.find(({ id }) => id === commandId)
  if (!command) return refusal('command.undeclared', { pluginId, commandId })

  // Nothing is run for a view: the caller gets its declaration and has to open it.
  if (command.kind === 'open-view') {
    const view = manifest.views?.find(({ id }) => id === command.view)
    if (!view) return refusal('command.undeclaredView', { pluginId, view: textArg(command.view) })
    return { ok: true, openView: { pluginId, view } }
  }

  const { filePattern, transport } = command
  const activeFile = textArg(args.activeFile)
  // The pattern ignores case and may match anywhere in the path, so `\.ino$` accepts `Blink.INO`.
  // A command with a pattern is refused when there is no active file.
  if (filePattern && !(activeFile && new RegExp(filePattern, 'i').test(activeFile))) {
    return refusal('command.wrongFile', { filePattern })
  }
  // The check narrows only the local `transport`, which is why it is put back into the command for
  // `dispatchTool` below.
  if (!transport) return refusal('command.noTransport', { commandId })
  const given = withSelectorKeys(manifest, args)
  return dispatchTool({ ...command, transport }, { pluginId, name: commandId, args: given, context })
}
