/** The agent's own tools, in the order in which the model is told of them. A new tool adds its line. */
import type { AgentTool } from '../../base/tools/AgentTool.ts'
import { askUserTool, setAgentModeTool, submitPlanTool } from './conversationTools.ts'
import { toolSearchTool } from './toolSearch.ts'

export const builtInTools: AgentTool[] = [
  // files, commands, projects

  // task, remember

  // skills, git, MCP servers, plugins
  setAgentModeTool,
  submitPlanTool,

  // forget, list_memories

  // language help, tests
  askUserTool,

  // web_search, web_fetch, analyze_image, read_pdf, search_sessions, todo_write

  toolSearchTool,
]
