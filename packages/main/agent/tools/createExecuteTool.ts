/** Runs the tool calls of one turn, background run or scheduled run. Whether a call may run was decided before. */
import { toolError } from '@larkspan/core/agent/toolError.ts'
import { errorText } from '@larkspan/core/result.ts'
import { fileChangeTracker } from '@larkspan/engine/changes/FileChangeTracker.ts'
import type { AgentRunnerOptions } from '@larkspan/engine/run/AgentRunnerOptions.ts'
import { makePathHelpers } from '@larkspan/system/makePathHelpers.ts'
import type { ToolRun, ToolRunOptions } from '../../base/tools/ToolRun.ts'
import { callMcpTool } from '../../toolchain/mcp/mcpTools.ts'
import { execute as executePluginTool } from '../../toolchain/pluginTools/execute.ts'
import { findTool, getToolCategory, isMcpToolName } from './catalogue.ts'

export const MAX_AGENT_TURNS = 20
/** Up to here a turn that gets on may extend itself. */
export const TURNS_CEILING = 200

export type ExecuteTool = AgentRunnerOptions['executeTool']

/** It answers every name, offered or not: a host with an allow-list wraps it. Every failure is an answer. */
export function createExecuteTool(options: ToolRunOptions): ExecuteTool {
  const { tracker = fileChangeTracker } = options
  const run: ToolRun = {
    ...options,
    tracker,
    knownTexts: options.knownTexts ?? new Map(),
    ...makePathHelpers(options.scope.workspacePath, options.scope.rootName),
  }

  return async (name, args, event) => {
    if (getToolCategory(name) !== 'query') run.onAct?.()
    try {
      // Our own come first: `plugin_install` is no plugin's tool.
      const tool = findTool(name)
      if (tool?.run) {
        const answer = await tool.run(args, run, event)
        // Whatever words it begins with: a file that was found may be called "failed-network.ino".
        return { failed: false, ...(typeof answer === 'string' ? { text: answer } : answer) }
      }
      if (isMcpToolName(name)) return await callMcpTool(name, args, run.signal)
      if (name.startsWith('plugin_')) return await executePluginTool(name, args, run)
      return toolError(`Unknown tool: ${name}`)
    } catch (error) {
      if (error instanceof TypeError) console.warn(`[Tools] ${name} threw:`, error)
      return toolError(errorText(error))
    }
  }
}
