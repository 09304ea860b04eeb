/** The tools of the active plugins as the agent is told of them, each under the name `plugin_<plugin id>_<tool>`. */
import { pluginToolName } from '@larkspan/core/agent/safeToolName.ts'
import { fieldsOf, listOf } from '@larkspan/core/json/jsonFields.ts'
import type { ToolDef } from '@larkspan/core/types/chat.ts'
import type { PluginManifest, PluginTool } from '@larkspan/core/types/plugin.ts'
import { say } from '../../base/say.ts'
import { textArg } from '../../base/tools/toolContext.ts'
import { sanitizeMcpInputSchema } from '../mcp/sanitizeMcpInputSchema.ts'
import { expandPlaceholders } from '../plugins/expandPlaceholders.ts'
import { pluginManager } from '../plugins/manager.ts'

/** A product holds firmware, so it gets the tools of such projects too. */
const PRODUCT_TYPES = ['product', 'arduino', 'firmware']

/** The definitions of the tools that suit the project's type; without a type, of all. */
export function collectPluginToolDefs(defaultPort = '', defaultFQBN = '', projectType = ''): ToolDef[] {
  const chosen = new Map(
    Object.entries({ defaultPort: defaultPort || 'none', defaultFQBN: defaultFQBN || 'none' }),
  )
  return pluginManager.listActiveManifests().flatMap((manifest) =>
    toolsFor(manifest, projectType).map((tool) => ({
      name: pluginToolName(manifest.id, tool.name),
      description: expandPlaceholders(textArg(tool.description), (name) => chosen.get(name)),
      // What has no type goes into a command line or an address as text.
      parameters: { properties: {}, ...sanitizeMcpInputSchema(tool.parameters, 'string'), type: 'object' },
      concurrencySafe: tool.category === 'query',
    })),
  )
}

/** Only a tool that calls itself a query is one; an unknown name counts as modifying. */
export function getPluginToolCategory(name: string): 'query' | 'modify' {
  return findPluginTool(name)?.tool?.category === 'query' ? 'query' : 'modify'
}

/** The system prompt's line for each plugin that has tools for the project's type. */
export function buildPluginPromptSection(projectType = ''): string {
  const lines = pluginManager.listActiveManifests().flatMap((manifest) => {
    const { id, name } = manifest
    const names = toolsFor(manifest, projectType).map((tool) => pluginToolName(id, tool.name))
    if (names.length === 0) return []
    return `  - 插件「${name}」提供的工具（工具名以 ${pluginToolName(id, '')} 为前缀，参数见工具定义）：${names.join(' / ')}`
  })
  return lines.join('\n')
}

/** How to call the same tools, for a model that is shown only their names. */
export function describeHiddenPluginTools(projectType = ''): string {
  const lines = pluginManager.listActiveManifests().flatMap((manifest) => {
    const calls = toolsFor(manifest, projectType).map((tool) => describeCall(manifest.id, tool))
    return calls.length > 0
      ? `  - Arguments after ${pluginToolName(manifest.id, '')}: ${calls.join(', ')}`
      : []
  })
  return lines.join('\n')
}

/** Such as `upload(port?)`. */
function describeCall(pluginId: string, { name, parameters }: PluginTool): string {
  const shortName = pluginToolName(pluginId, name).slice(pluginToolName(pluginId, '').length)
  const { properties, required } = fieldsOf(parameters)
  const names = Object.keys(fieldsOf(properties))
  return `${shortName}(${names.map((key) => (listOf(required).includes(key) ? key : `${key}?`)).join(', ')})`
}

/** Why a call of this name reaches no tool of an active plugin; nothing when it does. */
export function whyNoPluginTool(name: string): string | undefined {
  const found = findPluginTool(name)
  if (!found) return say('pluginTools.badToolName', { name })
  const { pluginId, toolName, tool } = found
  return tool ? undefined : say('pluginTools.noTool', { pluginId, tool: toolName })
}

/** Nothing for a name of another form; no `tool` when no active plugin declares it. */
export function findPluginTool(
  name: string,
): { pluginId: string; toolName: string; tool?: PluginTool } | undefined {
  // A plugin's id holds no underscore; a tool's name may.
  const [, pluginId, part] = /^plugin_([^_]+)_(.+)$/.exec(name) ?? []
  if (!pluginId || !part) return undefined
  const tool = pluginManager
    .getActiveManifest(pluginId)
    ?.tools?.find((each) => pluginToolName(pluginId, each.name) === name)
  return { pluginId, toolName: tool?.name ?? part, tool }
}

function toolsFor({ tools }: PluginManifest, projectType: string): PluginTool[] {
  const aliases = projectType === 'product' ? PRODUCT_TYPES : [projectType]
  return (tools ?? []).filter(
    ({ projectTypes }) =>
      !projectType || !projectTypes?.length || aliases.some((type) => projectTypes.includes(type)),
  )
}
