/** For tests: runs of the agent over real HTTP against the model server, by a host that writes everything down. */
import { createAIProvider } from '@larkspan/ai/createAIProvider.ts'
import type { Fields } from '@larkspan/core/json/jsonFields.ts'
import type { AgentStreamEvent, PlanEvent, ToolStepEvent } from '@larkspan/core/types/agentRun.ts'
import type { ChatMessage, ToolCallResult } from '@larkspan/core/types/chat.ts'
import type { ToolCategory } from '@larkspan/core/types/permissions.ts'
import type { Answer, Script, ServerOptions } from '@larkspan/model-server/script.ts'
import { startModelServer } from '@larkspan/model-server/startModelServer.ts'
import { beforeAll, describe, expect, vi } from 'vitest'
import type { AgentRunnerOptions } from '../run/AgentRunnerOptions.ts'
import { runAgent } from '../run/runAgent.ts'

export interface Setup extends Partial<AgentRunnerOptions> {
  /** Every other tool answers that it ran. */
  tools?: Record<string, (args: Fields) => ToolCallResult | Promise<ToolCallResult>>
  server?: ServerOptions
  idleTimeoutMs?: number
  /** Sees each piece that the model streams, and each event, as it comes. */
  watch?(news: { content?: string; status?: string }): void
  /** Runs when the run has ended and the server is still there. */
  afterwards?(server: Awaited<ReturnType<typeof startModelServer>>): Promise<void>
}

export type Play = (script: Script, setup?: Setup) => ReturnType<typeof playRun>

export const REQUEST = 'Make the LED blink.'

const CATEGORIES: Record<string, ToolCategory> = {
  ...{ read_file: 'query', todo_write: 'query', task: 'query', ask_user: 'query', submit_plan: 'query' },
  ...{ edit_file: 'modify', set_agent_mode: 'modify', delete_file: 'delete' },
  ...{ terminal: 'execute', run_test: 'execute' },
}
export const TOOL_DEFS = Object.entries(CATEGORIES).map(([name, category]) => ({
  name,
  description: name,
  parameters: { type: 'object' },
  concurrencySafe: category === 'query',
}))

/** A reply that is one call. */
export const call = (name: string, args?: Fields): Answer => ({ calls: [{ name, args }] })

/** One reply with the calls of several. */
export const together = (...replies: Answer[]): Answer => ({
  calls: replies.flatMap(({ calls = [] }) => calls),
})

/** Defines the tests once for each protocol. */
export function inBothProtocols(defineTests: (play: Play) => void): void {
  beforeAll(() => {
    for (const level of ['log', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {})
    return vi.restoreAllMocks
  })
  describe.each(['openai', 'claude'])('over %s', (type) => {
    defineTests((script, setup = {}) => playRun(type, script, setup))
  })
}

async function playRun(type: string, script: Script, setup: Setup) {
  await using server = await startModelServer(script, setup.server)
  const provider = createAIProvider({ type, baseURL: server.url, apiKey: 'key', maxTokens: 1024 })
  const seen = {
    /** What each model call was given. */
    calls: [] as { messages: ChatMessage[]; tools: string[] }[],
    executed: [] as [tool: string, args: Fields][],
    history: [] as ChatMessage[],
    injections: [] as string[],
    events: [] as AgentStreamEvent[],
    steps: [] as ToolStepEvent[],
    plans: [] as PlanEvent[],
  }
  const channels: Record<string, object[]> = {
    'ai:onAgentStream': seen.events,
    'ai:toolStep': seen.steps,
    'ai:plan': seen.plans,
  }
  const watch = setup.watch ?? (() => {})
  const send = (channel: string, payload: object) => {
    channels[channel]?.push(payload)
    watch(payload)
  }

  const result = await runAgent({
    systemPrompt: 'You help with sketches.',
    messages: [{ role: 'user', content: REQUEST }],
    toolDefs: TOOL_DEFS,
    agentMode: 'auto',
    callModel(messages, tools) {
      seen.calls.push({ messages, tools: tools.map(({ name }) => name) })
      return provider.streamChatWithTools(messages, tools, watch, setup)
    },
    async executeTool(name, args) {
      seen.executed.push([name, args])
      return setup.tools?.[name]?.(args) ?? `${name} ran`
    },
    getToolCategory: (name) => CATEGORIES[name] ?? 'execute',
    awaitDecision: async () => ({ action: 'approve' }),
    checkHallucination: () => undefined,
    event: { sender: { send, isDestroyed: () => false } },
    onHistoryMessage: (message) => seen.history.push(message),
    onInjection: ({ kind }) => seen.injections.push(kind),
    ...setup,
  })
  await setup.afterwards?.(server)

  // What must hold in every run: the service took each request, the user never spoke twice, and no card spins on.
  if (!setup.server) expect(server.requests.flatMap(({ refusal }) => refusal ?? [])).toEqual([])
  for (const { messages } of seen.calls)
    expect(messages.flatMap(({ role }) => (role === 'system' ? [] : role)).join()).not.toContain('user,user')
  expect([...new Map(seen.steps.map(({ id, status }) => [id, status])).values()]).not.toContain('running')

  const lastMessages = seen.calls.at(-1)?.messages ?? []
  return {
    ...seen,
    result,
    requests: server.requests,
    lastMessages,
    /** The tool results as the model got them. */
    toolTexts: seen.history.flatMap(({ role, content }) => (role === 'tool' ? (content ?? '') : [])),
    /** Each step as "tool status". */
    stepLog: seen.steps.map(({ tool, status }) => `${tool} ${status}`),
  }
}
