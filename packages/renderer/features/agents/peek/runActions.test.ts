/*
 * Checks which messages `retryRun` sends with the new run, once from the live conversation and
 * once from the saved one after the live request is refused.
 */
import type { AgentRunRecord } from '@larkspan/core/unattended/agentRun.ts'
import { expect, test, vi } from 'vitest'
import { fakeCore } from '../../../base/testing/fakeBridge.ts'
import { retryRun } from './runActions.ts'

// Vitest hoists this above the imports, so `runActions.ts` already gets the fake bridge.
vi.mock('../../../base/bridge.ts', () => import('../../../base/testing/fakeBridge.ts'))

test.each(['lives', 'was saved'])(
  'a run that came from the chat starts anew with its conversation, which %s',
  async (where) => {
    // Even indexes are the user's, odd ones the assistant's. `Half` is thus an answer after the
    // last request, and must not be sent again.
    const messages = ['Blink', 'Which pin?', 'Go on', 'Half'].map((content, index) => ({
      id: `${index}`,
      role: index % 2 ? 'assistant' : 'user',
      content,
    }))
    fakeCore.reset()
    fakeCore.answer('agents:messages', () => (where === 'lives' ? { ok: true, messages } : { ok: false }))
    fakeCore.answer('ai:loadSession', () => ({ messages }))
    fakeCore.answer('agents:start', () => ({ ok: true, sessionId: 'new' }))
    await retryRun({ sessionId: 'old', prompt: 'Blink', isFromChat: true } as AgentRunRecord)
    const started = fakeCore.requests.find(({ channel }) => channel === 'agents:start')?.input
    expect(started.messages.map(({ content }: { content: string }) => content)).toEqual([
      'Blink',
      'Which pin?',
      'Go on',
    ])
  },
)
