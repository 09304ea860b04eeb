import type { PluginManifest, PluginTool } from '@larkspan/core/types/plugin.ts'
import { onTestFinished } from 'vitest'
import { readAnswer } from '../../../base/tools/testing/readAnswer.ts'
import type { ToolArgs } from '../../../base/tools/toolContext.ts'
import { setPluginActive } from '../../pluginChanges/activation.ts'
import { installFromDir } from '../../pluginChanges/install.ts'
import { execute } from '../../pluginTools/execute.ts'
import { freshProfile } from './freshProfile.ts'
import { packageOf } from './packages.ts'

/** For a test: the plugin "probe", installed and on in a fresh profile, and a way to call its tools as the agent does. */
export async function runningPlugin(manifest: Partial<PluginManifest>, files: Record<string, string> = {}) {
  const { home, sent } = freshProfile({ 'Documents/PelorandProjects/': '' })
  await installFromDir(packageOf('probe', manifest, files))
  onTestFinished(async () => void (await setPluginActive('probe', false)))
  await setPluginActive('probe', true)
  const scope = { workspacePath: home, projectPath: '', fqbn: '', port: '' }
  const call = async (tool: string, args: ToolArgs = {}, signal = new AbortController().signal) =>
    readAnswer(tool, await execute(`plugin_probe_${tool}`, args, { scope, signal }))
  return { home, sent, call }
}

/** Tools of one transport, from their blocks by name. */
export function toolsOf<Transport extends PluginTool['transport']>(
  transport: Transport,
  blocks: Record<string, PluginTool[Transport]>,
): PluginTool[] {
  return Object.entries(blocks).map(([name, block]) => ({ name, transport, [transport]: block }))
}
