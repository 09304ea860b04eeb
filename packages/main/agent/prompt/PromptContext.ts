/** What a system prompt is made from. */
import { isToolName, type ToolName } from '@larkspan/core/agent/toolFacts.ts'
import type { AgentMode } from '@larkspan/core/types/permissions.ts'
import type { ProjectInfo } from '@larkspan/core/types/project.ts'
import type { ToolScope } from '../../base/tools/toolContext.ts'

export interface PromptFacts extends ToolScope {
  /** Absent when none is open, or it could not be loaded. */
  project?: ProjectInfo
  modelLabel?: string
  /** The editor's file, as the page names it. */
  activeFile?: string
  /** Auto when absent. */
  agentMode?: AgentMode
  /** The stage of a product that the page shows. */
  productStage?: string
  /** The newest first. They rank the memories. */
  userMessages?: string[]
  /** The names of the tools that the model is really shown. Absent means all, an empty list none. */
  visibleTools?: string[]
}

export interface PromptContext extends PromptFacts {
  /** "generic" without a project. */
  projectType: string
  /** The project has a board and a port. */
  isEmbedded: boolean
}

/** At once, or after a search for it. */
export const reachesPluginTools = ({ visibleTools }: PromptFacts): boolean =>
  visibleTools?.some((name) => name === 'tool_search' || (name.startsWith('plugin_') && !isToolName(name))) ??
  true

/** A name that ends in `*` stands for all that begin like it. */
export type PromptTool = ToolName | `${string}_*`

/** Whether at least one of the tools is shown. */
export function hasAnyVisibleTool({ visibleTools }: PromptFacts, ...names: PromptTool[]): boolean {
  const fits = (tool: string, name: string) =>
    name.endsWith('*') ? tool.startsWith(name.slice(0, -1)) : tool === name
  return visibleTools?.some((tool) => names.some((name) => fits(tool, name))) ?? true
}
