/** How much of the model's window the chat's next request would fill. It connects to nothing and calls no model. */
import type { ContextUsage } from '@larkspan/core/types/conversation.ts'
import { contextWindowOf, estimateContextUsage } from '@larkspan/engine/context/contextWindow.ts'
import type { AllHandlers } from '../../base/handlerTypes.ts'
import { listMcpTools } from '../../toolchain/mcp/mcpTools.ts'
import { getCurrentProjectPath, getCurrentWorkspacePath } from '../../workspace/project/trust.ts'
import { chosenCustomModel } from '../models/followCustomModels.ts'
import { buildSystemPrompt } from '../prompt/buildSystemPrompt.ts'
import { buildSkillCatalog } from '../prompt/skillCatalog.ts'
import { buildToolDefinitions } from '../tools/catalogue.ts'
import { projectAt } from '../turn/prepareTurn.ts'
import { admitProject } from './runChatTurn.ts'

export async function measureContext(
  request: Parameters<AllHandlers['ai:contextUsage']>[0],
): Promise<ContextUsage> {
  const { messages, modelLabel, fqbn = '', port = '' } = request
  const projectPath = admitProject(request.projectPath || getCurrentProjectPath())
  const project = await projectAt(projectPath)
  const toolDefs = buildToolDefinitions({ projectType: project?.projectType, modelLabel, fqbn, port })
  const mcpToolDefs = listMcpTools()
  const prompt = await buildSystemPrompt({
    ...request,
    workspacePath: getCurrentWorkspacePath(),
    projectPath,
    project,
    fqbn,
    port,
    visibleTools: [...toolDefs, ...mcpToolDefs].map(({ name }) => name),
  })
  return estimateContextUsage({
    systemStatic: prompt.static,
    systemDynamic: prompt.dynamic,
    skillsBlockText: buildSkillCatalog().text,
    toolDefs,
    mcpToolDefs,
    messages,
    max: contextWindowOf(modelLabel, chosenCustomModel()),
  })
}
