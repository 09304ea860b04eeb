/** Choosing a model, and the requests that are one question to it. */
import { createAIProvider } from '@larkspan/ai/createAIProvider.ts'
import { getAICache } from '@larkspan/ai/oneShot/AICache.ts'
import { PromptTemplates } from '@larkspan/ai/oneShot/PromptTemplates.ts'
import { DEFAULT_TIMEOUT_MS } from '@larkspan/ai/providers/BaseAIProvider.ts'
import type { SomeHandlers } from '../../base/handlerTypes.ts'
import {
  getCurrentProvider,
  getQuickProvider,
  setCurrentProvider,
  setThinkingLevel,
} from './currentProvider.ts'

const transcribing = () => import('./transcribeRecording.ts')

export const modelHandlers = {
  'ai:setProvider': setCurrentProvider,
  'ai:setThinkingLevel': (level) => {
    setThinkingLevel(getCurrentProvider(), level)
    getAICache().clear()
  },
  'ai:validateKey': (settings) =>
    createAIProvider({ ...settings, type: settings.type || 'generic' }).validateApiKey(),

  'ai:getCompletion': ({ codeBefore, codeAfter }) => {
    const provider = getQuickProvider()
    if (!provider) return { text: '' }
    const cache = getAICache()
    const { user, system } = PromptTemplates.codeCompletion
    return cache.getOrCompute(cache.completionKey(codeBefore, codeAfter), cache.TTL.completion, async () => ({
      text: (
        await provider.complete(user(codeBefore, codeAfter), system, { timeoutMs: DEFAULT_TIMEOUT_MS })
      ).trim(),
    }))
  },

  'ai:transcribe': async ({ wav, durationMs, language }) =>
    (await transcribing()).transcribeRecording(wav, durationMs, language),
  'ai:cancelTranscribe': async () => {
    ;(await transcribing()).cancelTranscription()
    return { ok: true }
  },
} satisfies SomeHandlers
