/** Which tools the model is offered, and what the permission policy must know of each. */
import { toolFacts } from '@larkspan/core/agent/toolFacts.ts'
import { errorText } from '@larkspan/core/result.ts'
import type { ToolDef } from '@larkspan/core/types/chat.ts'
import type { ToolCategory } from '@larkspan/core/types/permissions.ts'
import type { Obstacle } from '@larkspan/engine/run/AgentRunnerOptions.ts'
import { getExtra } from '../../base/settings/store.ts'
import { type AgentTool, type SessionToolFacts, toToolDef } from '../../base/tools/AgentTool.ts'
import { joinedTools } from '../../base/tools/joinedTools.ts'
import type { ToolArgs } from '../../base/tools/toolContext.ts'
import { getMcpCategory, isMcpAskRule, whyNoMcpTool } from '../../toolchain/mcp/mcpTools.ts'
import { isEmbeddedProject } from '../../toolchain/plugins/isEmbeddedProject.ts'
import { pluginManager } from '../../toolchain/plugins/manager.ts'
import {
  collectPluginToolDefs,
  getPluginToolCategory,
  whyNoPluginTool,
} from '../../toolchain/pluginTools/agentTools.ts'
import { getAllSkills } from '../../workspace/skills/userSkills.ts'
import { builtInTools } from './builtInTools.ts'
import { findMeantTools } from './findMeantTools.ts'
import { bringsInPlugin } from './management/bringsInPlugin.ts'

/** Such a model gets lost in a task that it should delegate. */
const SMALL_MODEL_PATTERN = /\b(?:tiny|nano|mini|small|1\.5b|3b|7b|8b)\b/i

export interface ToolDefinitionOptions extends Omit<SessionToolFacts, 'isEmbedded'> {
  /** The model's name, or the provider's when none is set. */
  modelLabel?: string
  /** The chosen board and port, which the descriptions of plugin tools name. */
  fqbn?: string
  port?: string
}

/** The agent's own tools that can apply, then the active plugins'. Facts that are not given are looked up. */
export function buildToolDefinitions(options: ToolDefinitionOptions = {}): ToolDef[] {
  const { fqbn, port, projectType, modelLabel = '' } = options
  const facts: SessionToolFacts = {
    projectType,
    hasMcpServers: options.hasMcpServers ?? getExtra('mcpServers').length > 0,
    hasPlugins: options.hasPlugins ?? probe(() => pluginManager.list().length > 0),
    hasSkills:
      options.hasSkills ??
      probe(() => getAllSkills(pluginManager.listActiveManifests()).some(({ enabled }) => enabled)),
    isEmbedded: projectType ? probe(() => isEmbeddedProject(projectType)) : undefined,
  }
  const offered = allTools().filter(
    (tool) =>
      (tool.isOffered?.(facts) ?? true) && !(tool.name === 'task' && SMALL_MODEL_PATTERN.test(modelLabel)),
  )
  return [...offered.map(toToolDef), ...collectPluginToolDefs(port, fqbn, projectType)]
}

/** Nothing for the tools of plugins and MCP servers. */
export function findTool(name: string): AgentTool | undefined {
  return allTools().find((tool) => tool.name === name || tool.aliases?.some((alias) => alias === name))
}

/** Under a name that nobody knows nothing runs, so nobody is asked for consent to it. */
export function getToolCategory(name: string): ToolCategory {
  if (isMcpToolName(name)) return getMcpCategory(name)
  return toolFacts(name)?.category ?? (name.startsWith('plugin_') ? getPluginToolCategory(name) : 'query')
}

export function getToolForceConfirm(name: string, args: ToolArgs = {}): boolean {
  if (isMcpToolName(name)) return isMcpAskRule(name)
  return toolFacts(name)?.forceConfirm || bringsInPlugin(name, args)
}

/**
 * Why there is no such tool at the moment; nothing when there is one. Of the `tools`, the model is then offered those that
 * it seems to mean, and so learns their parameters too.
 */
export function whyNotCallable(name: string, tools: readonly ToolDef[]): Obstacle | undefined {
  // Our own come first: `plugin_install` is no plugin's tool.
  if (findTool(name)) return undefined
  if (isMcpToolName(name)) return asObstacle(whyNoMcpTool(name))
  const obstacle = asObstacle(name.startsWith('plugin_') ? whyNoPluginTool(name) : `Unknown tool: ${name}`)
  const addTools = obstacle ? findMeantTools(name, tools) : []
  if (addTools.length === 0) return obstacle
  const names = addTools.map((tool) => tool.name).join(' / ')
  return { reason: `Unknown tool: ${name}. Call it by its full name: ${names}`, addTools }
}

const asObstacle = (reason: string | undefined) => (reason ? { reason } : undefined)

export const isMcpToolName = (name: string): boolean => name.startsWith('mcp__')

const allTools = () => [...builtInTools, ...joinedTools()]

function probe(look: () => boolean): boolean | undefined {
  try {
    return look()
  } catch (error) {
    console.warn('[Tools] Could not tell which tools apply:', errorText(error))
    return undefined
  }
}
