/** Runs the agent's call of a plugin's tool. */
import { resolve } from 'node:path'
import { toolError } from '@larkspan/core/agent/toolError.ts'
import type { ToolCallResult } from '@larkspan/core/types/chat.ts'
import { truncateToolOutput } from '@larkspan/engine/results/toolOutput.ts'
import { statOf } from '@larkspan/system/lookAround.ts'
import { asBuild } from '../../base/tools/namedBuilds.ts'
import type { ToolRunOptions } from '../../base/tools/ToolRun.ts'
import type { ToolArgs } from '../../base/tools/toolContext.ts'
import { expandPlaceholders } from '../plugins/expandPlaceholders.ts'
import { placeholderValues } from '../plugins/placeholderValues.ts'
import { findPluginTool, whyNoPluginTool } from './agentTools.ts'
import { dispatchTool } from './dispatchTool.ts'

const MAX_TEXT_CHARS = 100_000

/** The scope and the signal are the turn's own. The call is never trusted, and every failure is an answer. */
export async function execute(
  name: string,
  args: ToolArgs,
  {
    scope,
    signal,
    announceChanges,
    realProjectPath,
  }: Pick<ToolRunOptions, 'scope' | 'signal' | 'announceChanges' | 'realProjectPath'>,
): Promise<ToolCallResult> {
  const { pluginId = '', toolName = '', tool } = findPluginTool(name) ?? {}
  if (!tool) return toolError(whyNoPluginTool(name) ?? name)

  const unattended = announceChanges === false
  const caller = { projectPath: scope.projectPath, isAgents: !unattended }
  const { ok, text, timedOut } = await asBuild(caller, (build, cancelled) => {
    const context = {
      scope,
      signal: AbortSignal.any([signal, cancelled]),
      build,
      trusted: false,
      unattended,
      realProjectPath,
    }
    return dispatchTool(tool, { pluginId, name: toolName, agentName: name, args, context })
  })
  // A command would only take as long again.
  const result = {
    text: truncateToolOutput(text, MAX_TEXT_CHARS, name),
    failed: !ok,
    ...(timedOut && { isLasting: true }),
  }
  if (!ok || !tool.cli?.imageOutput) return result
  const image = expandPlaceholders(tool.cli.imageOutput, placeholderValues(pluginId, args, scope))
  const path = resolve(scope.workspacePath, image)
  const stat = statOf(path)
  return stat?.isFile() && stat.size > 0 ? { ...result, render: { kind: 'image', path } } : result
}
