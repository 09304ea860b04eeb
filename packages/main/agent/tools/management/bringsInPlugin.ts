import { trimmedArg } from '../../../base/tools/toolArgs.ts'
import type { ToolArgs } from '../../../base/tools/toolContext.ts'
import { loadRegistry } from '../../../toolchain/plugins/registry.ts'

const SWITCHES_ON = ['plugin_start', 'plugin_restart', 'set_plugin_active']

/**
 * Whether a call lets in programs that the user has not agreed to. A plugin's start with every run from then on, and some of
 * its tools in every mode, so the user is asked as for an MCP server. The folder may be a stranger's.
 */
export function bringsInPlugin(tool: string, args: ToolArgs): boolean {
  if (!SWITCHES_ON.includes(tool)) return tool === 'plugin_dev_install'
  const { refusal, shippedDigest } = loadRegistry().get(trimmedArg(args.id)) ?? {}
  return refusal !== undefined && !shippedDigest
}
