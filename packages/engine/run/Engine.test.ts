import { expect, test, vi } from 'vitest'
import type { AgentRunnerOptions } from './AgentRunnerOptions.ts'
import { Engine } from './Engine.ts'
import { createEngineEvent, createSeqCounter } from './engineEvents.ts'

const usage = {
  promptTokens: 5,
  completionTokens: 1,
  totalTokens: 6,
  cacheReadTokens: 0,
  cacheCreationTokens: 0,
  cacheReadInPromptTokens: true,
}
const options: AgentRunnerOptions = {
  systemPrompt: 'Help.',
  messages: Object.freeze([{ role: 'user', content: 'Hi' }]),
  toolDefs: [],
  event: {},
  callModel: async () => ({ content: 'Hello', usage }),
  executeTool: async () => '',
  getToolCategory: () => 'query',
  awaitDecision: async () => ({ action: 'reject' }),
  checkHallucination: () => undefined,
}

test('a session keeps the history of its last submit and the last usage, and a Stop holds for one submit', async () => {
  using _quiet = vi.spyOn(console, 'log').mockImplementation(() => {})
  const engine = new Engine()
  const exchange = [...options.messages, { role: 'assistant', content: 'Hello' }]
  engine.cancel()
  const first = await engine.submit({ ...options, onHistoryMessage: () => JSON.parse('{') })
  expect(first).toEqual({ outcome: 'answered', content: 'Hello', usage, history: exchange })

  const stopped = engine.submit(options)
  engine.cancel()
  expect((await stopped).outcome).toBe('stopped')
  expect([engine.getHistory(), engine.getLastUsage()]).toEqual([options.messages, usage])

  const withOwnStop = engine.submit({ ...options, isCancelled: () => false })
  engine.cancel()
  expect((await withOwnStop).history).toEqual(exchange)
  engine.clearHistory()
  expect([engine.getHistory(), first.history]).toEqual([[], exchange])
})

test('a run that is stopped before its turn calls nothing', async () => {
  const callModel = vi.fn(options.callModel)
  const result = await new Engine().submit({ ...options, callModel, isCancelled: () => true })
  expect([result.content, callModel.mock.calls]).toEqual(['Cancelled.', []])
})

test('stored events are numbered, and name their session only when they have one', () => {
  const { next } = createSeqCounter()
  const payload = { content: '', done: true }
  expect(createEngineEvent('stream', next(), payload, '')).not.toHaveProperty('sessionId')
  expect(createEngineEvent('stream', next(), payload, 'a')).toMatchObject({
    version: 1,
    seq: 2,
    sessionId: 'a',
  })
})
