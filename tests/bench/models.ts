/** What the model clients and the engine cost beside the model itself, and how soon a Stop ends a run. */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempDisposableSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { mock } from 'node:test'
import { setImmediate, setTimeout } from 'node:timers/promises'
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { createAIProvider } from '@larkspan/ai/createAIProvider.ts'
import type { ChatMessage } from '@larkspan/core/types/chat.ts'
import { execCommand } from '@larkspan/engine/commands/execCommand.ts'
import { compressIfNeeded } from '@larkspan/engine/context/compressIfNeeded.ts'
import { setHooksConfigSource } from '@larkspan/engine/hooks/toolHooks.ts'
import type { AgentRunnerOptions } from '@larkspan/engine/run/AgentRunnerOptions.ts'
import { runAgent } from '@larkspan/engine/run/runAgent.ts'
import type { Reply } from '../../tools/model-server/script.ts'
import { startModelServer } from '../../tools/model-server/startModelServer.ts'
import { type Figure, median, percentile, time } from '../support/figures.ts'

const TOKENS = 100_000
/**
 * These pieces come before the 100,000 that are measured, so that memory taken once at the
 * beginning is not counted as growth.
 */
const WARM_UP_TOKENS = 10_000
/** The call for the closing summary is the last of them. */
const TURNS_PER_RUN = 5
const MEGABYTE = 1024 * 1024

/**
 * The smallest events that carry text in each protocol. serveText wraps them as server-sent
 * events.
 */
const TEXT_EVENTS = {
  openai: (content: string) => ({ choices: [{ delta: { content } }] }),
  claude: (text: string) => ({ type: 'content_block_delta', delta: { type: 'text_delta', text } }),
}
type ProviderType = keyof typeof TEXT_EVENTS

/**
 * The figures are made one after another, since they share this process's heap, loop and processor
 * time. The console is silenced for those that run the engine, and given back even when one fails.
 */
export async function measure(): Promise<Figure[]> {
  const figures: Figure[] = []
  for (const type of ['openai', 'claude'] as const)
    figures.push(await pieceDelay(type), await memoryGrowth(type))
  for (const level of ['log', 'warn'] as const) mock.method(console, level, () => {})
  try {
    return [...figures, await compaction(), ...(await turnCost()), ...(await stopDelays())]
  } finally {
    mock.restoreAll()
  }
}

/**
 * Every piece carries the moment it was made. Service and reader share a process and therefore a
 * clock, so the stamps can be compared directly.
 */
async function pieceDelay(type: ProviderType): Promise<Figure> {
  await using service = await serveText(type, async function* () {
    for (let count = 0; count < 500; count++) yield await setTimeout(2).then(() => `@${performance.now()}`)
  })
  const delayOf = (text: string) => performance.now() - Number(/@([\d.]+)/.exec(text)?.[1])
  const bare: number[] = []
  // A plain fetch of the same service sets the floor. The next request gets a new run of pieces.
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
    // Yielding through setImmediate gives the loop a turn between pieces, so that the reader can
    // keep up. The numbers in base 36 are short texts that differ: 35 is "z" and 36 is "10".
    for (let count = 0; count < WARM_UP_TOKENS + TOKENS; count++) yield await setImmediate(count.toString(36))
  })
  setFlagsFromString('--expose-gc')
  // The flag is set while the process already runs, so gc is missing from the present globals. A
  // context made afterwards has it.
  const collectGarbage: () => void = runInNewContext('gc')
  const heapSizes: number[] = []
  let [pieces, characters] = [0, 0]
  // Measures the heap twice, at piece 10,000 and at piece 110,000, each time right after a
  // collection, so that what remains is still held by something.
  await service.listen((piece) => {
    // Counts the text after the warm-up alone, to match the span between the two measurements.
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

/** A chat in which every fourth message is a tool's output of 5,500 characters. */
function chatOf(messages: number): ChatMessage[] {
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
  // One turn is four messages, so chatOf(100) gives 25 turns with the ids call_0 to call_24. A
  // number that is no multiple of four is rounded down: 10 gives 8 messages.
  return Array.from({ length: messages / 4 }, (_, count) => turn(`call_${count}`)).flat()
}

async function compaction(): Promise<Figure> {
  const history = chatOf(2000)
  const [compacting, serialising]: [number[], number[]] = [[], []]
  for (let round = 0; round < 9; round++) {
    // Every round gets a copy of its own, so that it meets the full history whatever an earlier
    // round did to its messages.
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

/**
 * Builds a host whose answers are fixed, around a real provider. What the caller passes is spread
 * last and so replaces any of these defaults, as turnCost does with the messages and stopDelays
 * with the tool.
 */
function hostOf(baseURL: string, more: Partial<AgentRunnerOptions>): AgentRunnerOptions {
  const provider = createAIProvider({ type: 'openai', baseURL, apiKey: 'key' })
  return {
    systemPrompt: 'You help with sketches. '.repeat(400),
    messages: [{ role: 'user', content: 'Go on.' }],
    toolDefs: [{ name: 'read_file', description: 'Reads a file.', parameters: {} }],
    // The caller's options go to the provider too, so that isCancelled reaches the model call and
    // not the engine alone.
    callModel: (messages, tools) => provider.streamChatWithTools(messages, tools, () => {}, more),
    executeTool: async () => 'void loop() {}',
    // The category separates delete_file from the other tools, for the case in which a
    // confirmation is left open.
    getToolCategory: (name) => (name === 'delete_file' ? 'delete' : 'query'),
    awaitDecision: never,
    askUser: never,
    checkHallucination: () => undefined,
    event: {},
    ...more,
  }
}

/** The service has a process of its own here, so that its work is not counted. */
async function turnCost(): Promise<Figure[]> {
  using folder = mkdtempDisposableSync(join(tmpdir(), 'larkspan-bench-'))
  const script = join(folder.path, 'script.json')
  // The script must outlast all requests: 140 rounds of five model calls make 700, and the posts
  // for the floor add 140.
  writeFileSync(script, JSON.stringify(Array(2000).fill(callOf('read_file'))))
  using service = spawn(process.execPath, [
    join(import.meta.dirname, '../../tools/model-server/main.ts'),
    script,
  ])
  // The service prints its address once it runs, so the first output is both the sign to go on and
  // the source of the URL.
  const url = /http\S+/.exec(String(await once(service.stdout, 'data')))![0]

  // At this budget the history is just past the mark at which every turn looks for outputs to prune.
  const messages = [...chatOf(100), { role: 'user' as const, content: 'Go on.' }]
  // Four turns and the closing summary make the five calls by which the time of a run is divided.
  const host = hostOf(url, { messages, maxTurns: TURNS_PER_RUN - 1, maxContextTokens: 90_000 })
  const reply = { content: null, toolCalls: [{ name: 'read_file', arguments: {} }] }
  const perTurn = async (options: AgentRunnerOptions) =>
    (await cpuTime(() => runAgent(options))) / TURNS_PER_RUN
  // Writes the same messages anew each time. Serialising is the floor of the first figure and is
  // part of the post in the second.
  const body = () => JSON.stringify({ model: 'any', stream: true, messages })
  const post = () =>
    fetch(`${url}/chat/completions`, {
      method: 'POST',
      headers: { authorization: 'Bearer key' },
      body: body(),
    })
  return [
    {
      what: 'processor time of a turn with 100 messages',
      value: await perTurn({ ...host, callModel: async () => reply }),
      floor: { what: 'writing them as JSON', value: await cpuTime(body) },
      limit: 5,
    },
    {
      what: 'the same with its model call over HTTP',
      value: await perTurn(host),
      floor: { what: 'posting them with fetch', value: await cpuTime(async () => (await post()).text()) },
      limit: 5,
    },
  ]
}

/** In milliseconds, once the code is warm, which takes it a hundred rounds. */
async function cpuTime(work: () => unknown): Promise<number> {
  const times: number[] = []
  // The first 100 rounds warm the code up and are dropped, so the median is that of the last 40.
  for (let round = 0; round < 140; round++) {
    const before = process.cpuUsage()
    await work()
    const { user, system } = process.cpuUsage(before)
    // The usage comes in microseconds, user and kernel time apart: 3,000 and 1,000 make 4 ms.
    times.push((user + system) / 1000)
  }
  return median(times.slice(100))
}

/**
 * Brings a run into each state in which it waits for something, presses Stop on a timetable and
 * measures how long the run goes on after that.
 */
async function stopDelays(): Promise<Figure[]> {
  // Infinity means that Stop is not pressed yet, as no time reaches it.
  let pressedAt = Infinity
  const isCancelled = () => performance.now() >= pressedAt
  // A program that does not end by itself. The hook takes it as a list of arguments, the command
  // as one quoted line for the shell.
  const endless = ['-e', 'setInterval(Date.now, 1000)']
  const command = `"${process.execPath}" -e "${endless[1]}"`
  const runCommand = async () => (await execCommand(command, { cwd: tmpdir(), isCancelled })).output
  const questions = [{ question: 'Pin?', options: [{ label: '9' }, { label: '13' }] }]
  // Each entry holds the model's first reply, which leads the run into the state, and where needed
  // the host's part in it. Seven of them would otherwise wait far longer than the limit, and the
  // answer streams slowly enough to be cut short.
  const states: [what: string, Reply, Partial<AgentRunnerOptions>?][] = [
    ['an answer', { say: 'word '.repeat(1000), wire: { pauseMs: 20 } }],
    ['silence', { wire: { silent: true } }],
    ['a retry wait', { status: 429, error: 'Slow down', headers: { 'retry-after': '60' } }],
    ['a confirmation that its host leaves open', callOf('delete_file')],
    ['a question that its host leaves open', callOf('ask_user', { questions })],
    ['a hook', callOf('hooked')],
    ['a command', callOf('terminal'), { executeTool: runCommand }],
    ['a tool that ignores it', callOf('read_file'), { executeTool: never }],
  ]
  const hook = {
    name: 'slow',
    event: 'PreToolUse',
    command: process.execPath,
    args: endless,
    matchTools: ['hooked'],
  }
  // The hook matches the tool "hooked" alone, so the other states run without it although it is
  // set for all of them.
  setHooksConfigSource(() => [hook])
  const figures: Figure[] = []
  for (const [what, reply, more] of states) {
    // A new server for each state, closed at the end of the pass, so that each run begins with its
    // own scripted reply.
    await using server = await startModelServer([reply])
    // The press lies 330 ms ahead to let the run reach its state first. The delay is counted from
    // the press, so the time before it does not matter.
    pressedAt = performance.now() + 330
    const { outcome } = await runAgent(hostOf(server.url, { ...more, isCancelled }))
    // A run that ended by itself, perhaps even before the press, would yield a delay that says
    // nothing about Stop.
    if (outcome !== 'stopped') throw new Error(`A run during ${what} ended as ${outcome}`)
    figures.push({ what: `Stop ends a run during ${what}`, value: performance.now() - pressedAt, limit: 500 })
  }
  setHooksConfigSource(() => [])
  return figures
}

const callOf = (name: string, args = {}): Reply => ({ calls: [{ name, args }] })

/**
 * A promise that does not settle. Whoever awaits it gets away only by racing it against something
 * else, such as the check for Stop.
 */
const never = () => new Promise<never>(() => {})

/** A service that makes each piece at the moment it sends it, which a script cannot. */
async function serveText(type: ProviderType, pieces: () => AsyncIterable<string>) {
  // The generator is called once per request, so each reader gets the whole sequence from its
  // beginning.
  const server = createServer(async (_request, response) => {
    for await (const piece of pieces())
      response.write(`data: ${JSON.stringify(TEXT_EVENTS[type](piece))}\n\n`)
    response.end()
  })
  // Port 0 lets the system choose a free one, which can be read only after the server listens.
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const provider = createAIProvider({ type, baseURL: url })
  return {
    url,
    // Empty or missing content is passed over, so the callback sees text alone and memoryGrowth's
    // count of pieces stays true.
    listen: (onPiece: (piece: string) => void) =>
      provider.streamChat([{ role: 'user', content: 'hi' }], ({ content }) => content && onPiece(content)),
    // Lets callers write await using, which closes the server when their block is left, also on an
    // error.
    [Symbol.asyncDispose]: () => server[Symbol.asyncDispose](),
  }
}
