/** The agent's own tools, in the order in which the model is told of them. A new tool adds its line. */

import type { AgentTool } from '../../base/tools/AgentTool.ts'
import { analyzeImageTool } from './attachments/analyzeImageTool.ts'
import { readPdfTool } from './attachments/readPdfTool.ts'
import { askUserTool, setAgentModeTool, submitPlanTool } from './conversationTools.ts'
import { deleteFileTool, deleteFolderTool } from './files/deleteTools.ts'
import { editFileTool } from './files/editFileTool.ts'
import { findFilesTool } from './files/findFilesTool.ts'
import { listFilesTool } from './files/listFilesTool.ts'
import { readFileTool } from './files/readFileTool.ts'
import { searchFilesTool } from './files/searchFilesTool.ts'
import { addFileTool, writeFileTool } from './files/writeFileTools.ts'
import { createProjectTool, openProjectTool } from './projectTools.ts'
import { forgetTool, listMemoriesTool, rememberTool } from './recall/memoryTools.ts'
import { referenceSessionTool, searchSessionsTool } from './recall/sessionTools.ts'
import { taskTool } from './taskTool.ts'
import { todoWriteTool } from './todoWriteTool.ts'
import { toolSearchTool } from './toolSearch.ts'
import { webFetchTool, webSearchTool } from './webTools.ts'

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

  taskTool,
  rememberTool,

  // skills, git, MCP servers, plugins
  setAgentModeTool,
  submitPlanTool,

  forgetTool,
  listMemoriesTool,

  // language help, tests
  askUserTool,

  webSearchTool,
  webFetchTool,
  analyzeImageTool,
  readPdfTool,
  searchSessionsTool,
  referenceSessionTool,
  todoWriteTool,

  toolSearchTool,
]
