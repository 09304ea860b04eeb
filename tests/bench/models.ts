/** What the model clients and the compaction cost beside the model itself. */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setImmediate, setTimeout } from 'node:timers/promises'
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { createAIProvider } from '@larkspan/ai/createAIProvider.ts'
import type { ChatMessage } from '@larkspan/core/types/chat.ts'
import { compressIfNeeded } from '@larkspan/engine/context/compressIfNeeded.ts'
import { type Figure, median, percentile, time } from '../support/figures.ts'

const TOKENS = 100_000
const WARM_UP_TOKENS = 10_000
const MEGABYTE = 1024 * 1024

const TEXT_EVENTS = {
  openai: (content: string) => ({ choices: [{ delta: { content } }] }),
  claude: (text: string) => ({ type: 'content_block_delta', delta: { type: 'text_delta', text } }),
}
type ProviderType = keyof typeof TEXT_EVENTS

export async function measure(): Promise<Figure[]> {
  const figures: Figure[] = []
  for (const type of ['openai', 'claude'] as const)
    figures.push(await pieceDelay(type), await memoryGrowth(type))
  return [...figures, await compaction()]
}

async function pieceDelay(type: ProviderType): Promise<Figure> {
  await using service = await serveText(type, async function* () {
    for (let count = 0; count < 500; count++) yield await setTimeout(2).then(() => `@${performance.now()}`)
  })
  const delayOf = (text: string) => performance.now() - Number(/@([\d.]+)/.exec(text)?.[1])
  const bare: number[] = []
  for await (const packet of (await fetch(service.url)).body!)
    bare.push(delayOf(Buffer.from(packet).toString()))
  const delays: number[] = []
  await service.listen((piece) => delays.push(delayOf(piece)))
  return {
    what: `a streamed piece reaches the host (${type}, 95 in 100)`,
    value: percentile(delays, 95),
    floor: { what: 'its bytes reach fetch', value: percentile(bare, 95) },
    limit: 2,
  }
}

async function memoryGrowth(type: ProviderType): Promise<Figure> {
  await using service = await serveText(type, async function* () {
    for (let count = 0; count < WARM_UP_TOKENS + TOKENS; count++) yield await setImmediate(count.toString(36))
  })
  setFlagsFromString('--expose-gc')
  const collectGarbage: () => void = runInNewContext('gc')
  const heapSizes: number[] = []
  let [pieces, characters] = [0, 0]
  await service.listen((piece) => {
    if (++pieces > WARM_UP_TOKENS) characters += piece.length
    if (pieces !== WARM_UP_TOKENS && pieces !== WARM_UP_TOKENS + TOKENS) return
    collectGarbage()
    heapSizes.push(process.memoryUsage().heapUsed)
  })
  return {
    what: `memory grows over 100,000 streamed tokens (${type})`,
    value: (heapSizes[1]! - heapSizes[0]!) / MEGABYTE,
    unit: 'MB',
    floor: { what: 'the text itself', value: characters / MEGABYTE },
    limit: 2,
  }
}

async function compaction(): Promise<Figure> {
  const output = 'src/main.cpp:12: digitalWrite(LED_BUILTIN, HIGH); // 点亮\n'.repeat(100)
  const turn = (id: string): ChatMessage[] => [
    { role: 'user', content: `Change the blink rate, step ${id}` },
    {
      role: 'assistant',
      tool_calls: [{ id, type: 'function', function: { name: 'terminal', arguments: '{}' } }],
    },
    { role: 'tool', tool_call_id: id, content: output },
    { role: 'assistant', content: 'The delay is shorter now. '.repeat(20) },
  ]
  const history = Array.from({ length: 500 }, (_, count) => turn(`call_${count}`)).flat()
  const [compacting, serialising]: [number[], number[]] = [[], []]
  for (let round = 0; round < 9; round++) {
    const messages = structuredClone(history)
    compacting.push(await time(() => compressIfNeeded(messages, 30_000)))
    serialising.push(await time(() => JSON.stringify(messages)))
  }
  return {
    what: 'compacting 2,000 messages of three million characters',
    value: median(compacting),
    floor: { what: 'writing them as JSON', value: median(serialising) },
    limit: 50,
  }
}

/** A service that makes each piece at the moment it sends it, which a script cannot. */
async function serveText(type: ProviderType, pieces: () => AsyncIterable<string>) {
  const server = createServer(async (_request, response) => {
    for await (const piece of pieces())
      response.write(`data: ${JSON.stringify(TEXT_EVENTS[type](piece))}\n\n`)
    response.end()
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const provider = createAIProvider({ type, baseURL: url })
  return {
    url,
    listen: (onPiece: (piece: string) => void) =>
      provider.streamChat([{ role: 'user', content: 'hi' }], ({ content }) => content && onPiece(content)),
    [Symbol.asyncDispose]: () => server[Symbol.asyncDispose](),
  }
}
