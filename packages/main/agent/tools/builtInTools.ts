/** The agent's own tools, in the order in which the model is told of them. A new tool adds its line. */

import type { AgentTool } from '../../base/tools/AgentTool.ts'
import { analyzeImageTool } from './attachments/analyzeImageTool.ts'
import { readPdfTool } from './attachments/readPdfTool.ts'
import { codeSymbolsTool } from './code/codeSymbolsTool.ts'
import { gitTools } from './code/gitTools.ts'
import { languageTools } from './code/languageTools.ts'
import { runTestTool } from './commands/runTestTool.ts'
import { stopBackgroundTool, terminalTool } from './commands/terminalTools.ts'
import { askUserTool, setAgentModeTool, submitPlanTool } from './conversationTools.ts'
import { deleteFileTool, deleteFolderTool } from './files/deleteTools.ts'
import { editFileTool } from './files/editFileTool.ts'
import { findFilesTool } from './files/findFilesTool.ts'
import { listFilesTool } from './files/listFilesTool.ts'
import { readFileTool } from './files/readFileTool.ts'
import { searchFilesTool } from './files/search/searchFilesTool.ts'
import { addFileTool, writeFileTool } from './files/writeFileTools.ts'
import { mcpServerTools } from './management/mcpServerTools.ts'
import { listPluginsTool, pluginManagementTools } from './management/pluginManagementTools.ts'
import { skillTools } from './management/skillTools.ts'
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
  terminalTool,
  stopBackgroundTool,
  createProjectTool,
  openProjectTool,
  addFileTool,
  deleteFileTool,
  deleteFolderTool,
  searchFilesTool,
  codeSymbolsTool,
  findFilesTool,

  taskTool,
  rememberTool,

  ...skillTools,
  ...gitTools,
  listPluginsTool,
  ...mcpServerTools,
  ...pluginManagementTools,
  setAgentModeTool,
  submitPlanTool,

  forgetTool,
  listMemoriesTool,

  ...languageTools,
  runTestTool,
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
