/** Lets a model repair the failing tests of a folder. */
import { createAIProvider } from '@larkspan/ai/createAIProvider.ts'
import type { StreamChunk } from '@larkspan/core/types/chat.ts'
import { runAgent } from '../run/runAgent.ts'
import { smallTools } from './smallTools.ts'

const [folder = '.', baseURL, type = 'openai', model] = process.argv.slice(2)
const provider = createAIProvider({ type, baseURL, model, apiKey: process.env.API_KEY })
const stop = new AbortController()
process.once('SIGINT', () => stop.abort())
const isCancelled = () => stop.signal.aborted

function show({ content, done }: StreamChunk) {
  process.stdout.write(done ? `${content}\n` : content)
}

const { outcome, content } = await runAgent({
  systemPrompt: 'You repair code. Change the code, not its tests, and run them before you answer.',
  messages: [{ role: 'user', content: 'A test fails. Please repair it.' }],
  ...smallTools(folder, isCancelled),
  callModel: (messages, tools) => provider.streamChatWithTools(messages, tools, show, { isCancelled }),
  event: {},
  agentMode: 'auto',
  awaitDecision: async () => ({ action: 'reject' }),
  checkHallucination: () => undefined,
  isCancelled,
})
// The model's own words were shown as they came; any other ending has a text that says why.
if (!['answered', 'summarized', 'refused'].includes(outcome)) console.error(content)
process.exitCode = outcome === 'answered' ? 0 : 1
