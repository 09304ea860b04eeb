/** The chat at work, while the test plays the core process. The test's file mocks `base/bridge.ts`. */
import type { RunResult } from '@larkspan/core/types/agentRun.ts'
import { afterEach, beforeEach, vi } from 'vitest'
import { toastStore } from '../../../base/kit/showToast.ts'
import { preferences } from '../../../base/state/preferences.ts'
import { fakeCore } from '../../../base/testing/fakeBridge.ts'
import { aiStore, showConversation } from '../aiStore.ts'
import { noteTypedText } from '../composer/composerStore.ts'
import { startChat } from '../startChat.ts'
import { sendMessage } from '../turn/sendMessage.ts'
import { turnStore } from '../turn/turnStore.ts'

export const MODEL = { id: 'own', provider: 'custom', model: 'm', apiKey: 'k', label: 'M', baseURL: '' }
export const NO_FILES = { ok: true, reverted: [], skipped: [] }

/** The turns that the core process has been asked for, oldest first. */
export const turns: { id: string; end(result: RunResult): void }[] = []
let stopChat: () => void

beforeEach(() => {
  vi.useFakeTimers()
  fakeCore.reset()
  turns.length = 0
  fakeCore.answer(
    'ai:agent',
    ({ turnMeta }) => new Promise((end) => turns.push({ id: turnMeta.userMessageId, end })),
  )
  for (const channel of ['ai:undoLastTurn', 'ai:redoLastTurn', 'ai:redoRewind'])
    fakeCore.answer(channel, () => NO_FILES)
  fakeCore.answer('ai:turnBatches', () => [])
  preferences.setState({ customModels: [MODEL], activeModelId: MODEL.id, agentMode: 'default' })
  fakeCore.answer('config:set', () => ({ ok: true }))
  toastStore.setState({ toasts: [] })
  stopChat = startChat()
  showConversation()
})

afterEach(() => {
  turnStore.getState().running?.close()
  stopChat()
})

/** As when the page is loaded anew. */
export function restartChat(): void {
  stopChat()
  stopChat = startChat()
}

export const settle = () => vi.advanceTimersByTimeAsync(1)
export const chat = () => aiStore.getState().chatMessages.map(({ content }) => content)
export const sent = (channel: string) =>
  fakeCore.requests.filter((request) => request.channel === channel).map(({ input }) => input)

export async function send(text: string) {
  noteTypedText(text)
  sendMessage()
  await settle()
}

export async function answer(content: string, more?: Partial<RunResult>) {
  turns.at(-1)!.end({ outcome: 'answered', content, ...more })
  await settle()
}

/** Each request gets itself in capitals for an answer. */
export async function talk(...requests: string[]) {
  for (const request of requests) {
    await send(request)
    await answer(request.toUpperCase())
  }
}
