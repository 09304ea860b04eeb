/** The agent's own tools, in the order in which the model is told of them. A new tool adds its line. */
import type { AgentTool } from '../../base/tools/AgentTool.ts'
import { askUserTool, setAgentModeTool, submitPlanTool } from './conversationTools.ts'
import { deleteFileTool, deleteFolderTool } from './files/deleteTools.ts'
import { editFileTool } from './files/editFileTool.ts'
import { findFilesTool } from './files/findFilesTool.ts'
import { listFilesTool } from './files/listFilesTool.ts'
import { readFileTool } from './files/readFileTool.ts'
import { searchFilesTool } from './files/searchFilesTool.ts'
import { addFileTool, writeFileTool } from './files/writeFileTools.ts'
import { createProjectTool, openProjectTool } from './projectTools.ts'
import { toolSearchTool } from './toolSearch.ts'

export const builtInTools: AgentTool[] = [
  listFilesTool,
  readFileTool,
  writeFileTool,
  editFileTool,
  createProjectTool,
  openProjectTool,
  addFileTool,
  deleteFileTool,
  deleteFolderTool,
  searchFilesTool,
  findFilesTool,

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
