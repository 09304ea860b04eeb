/** What a turn needs before its first model call: its tools and its system prompt. The user is waiting for it. */
import type { ToolDef } from '@larkspan/core/types/chat.ts'
import type { ProjectInfo } from '@larkspan/core/types/project.ts'
import { getAccountToken } from '../../account/accountSession.ts'
import { accountBase } from '../../base/accountBase.ts'
import type { ToolRunOptions } from '../../base/tools/ToolRun.ts'
import { listMcpTools } from '../../toolchain/mcp/mcpTools.ts'
import { syncMcpServers } from '../../toolchain/mcp/syncMcpServers.ts'
import { loadProjectCached } from '../../workspace/project/loadProject.ts'
import { translateTaskToSymbols } from '../models/translateTaskToSymbols.ts'
import { buildSystemPrompt, type SystemPromptParts } from '../prompt/buildSystemPrompt.ts'
import { gitStateFor } from '../prompt/gitStateFor.ts'
import { buildToolDefinitions } from '../tools/catalogue.ts'
import { createExecuteTool, type ExecuteTool } from '../tools/createExecuteTool.ts'
import { deferTools } from '../tools/toolSearch.ts'
import { findRelatedFiles } from './findRelatedFiles.ts'
import { lastUserContent } from './lastUserContent.ts'
import type { Turn } from './Turn.ts'

export interface Preparation {
  prompt: SystemPromptParts
  /** What the model is shown. */
  toolDefs: ToolDef[]
  /** With those that wait behind `tool_search`. */
  allToolDefs: ToolDef[]
  executeTool: ExecuteTool
  /** For one run inside the turn: what that reads, the agent has not. */
  startNested(): ExecuteTool
}

export async function prepareTurn(turn: Turn): Promise<Preparation> {
  const { model, scope, sessionId, signal, tracker, toolPolicy } = turn
  const lastUserMessage = lastUserContent(turn.messages)
  const onCredits = ({ used = 0 }) => turn.onChunk({ content: '', done: false, credits: { used } })
  // An agent that nobody waits for can search by itself.
  const translate = async (task: string) =>
    toolPolicy ? [] : translateTaskToSymbols(model, task, { signal, onCredits })

  // All that takes time runs side by side; the prompt finds git's answer waiting.
  const surroundings = Promise.all([
    projectAt(scope.projectPath),
    toolPolicy ? [] : syncMcpServers().then(listMcpTools),
    gitStateFor(scope.projectPath || scope.workspacePath),
  ])
  const indexedProject = turn.realProjectPath ?? scope.projectPath
  const relatedFiles = await findRelatedFiles(lastUserMessage, indexedProject, translate, surroundings)
  const [project, mcpTools] = await surroundings

  const catalogue = buildToolDefinitions({
    ...scope,
    projectType: project?.projectType,
    modelLabel: model.label,
  })
  const allToolDefs = toolPolicy?.choose(catalogue) ?? [...catalogue, ...mcpTools]
  const { toolDefs, deferredToolDefs } = toolPolicy
    ? { toolDefs: allToolDefs, deferredToolDefs: [] }
    : deferTools(allToolDefs, model.type)

  const prompt = await buildSystemPrompt({
    ...scope,
    project,
    modelLabel: model.label,
    agentMode: turn.agentMode,
    activeFile: turn.activeFile,
    productStage: turn.productStage,
    userMessages: turn.messages
      .flatMap(({ role, content }) => (role === 'user' ? (content ?? '') : []))
      .concat(lastUserMessage) // of a "continue" it is the task, which comes first then
      .reverse(),
    visibleTools: toolDefs.map(({ name }) => name),
  })
  const toolOptions: ToolRunOptions = {
    scope,
    realProjectPath: turn.realProjectPath,
    signal,
    sessionId,
    tracker,
    deferredToolDefs,
    onCredits,
    accountToken: getAccountToken(),
    accountApiBase: accountBase(),
    ...turn.toolOptions,
  }
  const executeTool = createExecuteTool(toolOptions)
  return {
    prompt: { ...prompt, dynamic: prompt.dynamic + relatedFiles + (turn.notes ?? '') },
    toolDefs,
    allToolDefs,
    executeTool: toolPolicy?.gate(executeTool) ?? executeTool,
    startNested: () => createExecuteTool({ ...toolOptions, knownTexts: undefined }),
  }
}

/** Nothing without a path, and for a folder that is gone: the agent can work without a project. */
export async function projectAt(path: string): Promise<ProjectInfo | undefined> {
  return path ? loadProjectCached(path).catch(() => undefined) : undefined
}
