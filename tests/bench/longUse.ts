/** Whether a long day's work leaves anything behind in the heaps of the core process and the page. */
import { once } from 'node:events'
import { startModelServer } from '@larkspan/model-server/startModelServer.ts'
import { startApp } from '../support/App.ts'
import { build } from '../support/buildActions.ts'
import { chatButton, modelSettings, say, untilAnswered } from '../support/chatActions.ts'
import type { Figure } from '../support/figures.ts'
import { openProject } from '../support/userActions.ts'

/** A round switches to the other project, begins a chat of ten turns there and compiles two or three times. */
const ROUNDS = 20
const TURNS = 10
/** By then the caches are full and what runs often has been compiled. */
const WARM_UP_ROUNDS = 4
const MB = 1024 * 1024

export async function measure(): Promise<Figure[]> {
  let turn = 0
  await using model = await startModelServer(({ body }) => {
    const hasRead = JSON.stringify(body.messages.at(-1)).includes('tool_result')
    if (hasRead) return { say: `Answer ${turn}.` }
    return { say: 'I look.', calls: [{ name: 'read_file', args: { file_path: 'One/notes.txt' } }] }
  })
  const { page, home, program, stop } = await startApp({
    settings: { extra: { ...modelSettings(model.url), agentMode: 'auto' } },
    env: { NODE_OPTIONS: '--inspect=0' },
  })
  try {
    page.setDefaultTimeout(120_000)
    const folders = ['One', 'Two'].map((name) =>
      home.makeSketch(name, {
        [`${name}.ino`]: 'void setup() {}\n\nvoid loop() {}\n',
        'notes.txt': 'The LED is on pin 13. '.repeat(100),
        'project.yaml': 'default_fqbn: arduino:avr:uno\n',
      }),
    )
    const core = await connect((await program.printed(/ws:\/\/\S+/))[0])
    const session = await page.context().newCDPSession(page)
    const heaps = async () => [await heapOf(core), await heapOf((method) => session.send(method))]

    async function work(rounds: number): Promise<void> {
      for (let round = 0; round < rounds; round++) {
        await openProject(page, folders[round % 2]!)
        await chatButton(page, 'ai.chrome.newChat').click()
        for (const end = turn + TURNS; turn < end; ) {
          await say(page, `Question ${++turn}`)
          await untilAnswered(page, `Answer ${turn}.`)
        }
        for (let compile = 0; compile < 2 + (round % 2); compile++) await build(page, 'Compile')
      }
    }
    await work(WARM_UP_ROUNDS)
    const before = await heaps()
    await work(ROUNDS)
    const after = await heaps()
    return ['core', 'page'].map((name, n) => ({
      what: `the ${name}'s heap after 200 turns, 50 compiles and 20 project switches`,
      value: after[n]!,
      unit: 'MB',
      floor: { what: 'before them', value: before[n]! },
      limit: before[n]! * 1.2,
    }))
  } finally {
    await stop()
  }
}

type Call = (method: 'HeapProfiler.collectGarbage' | 'Runtime.getHeapUsage') => Promise<unknown>

/** Speaks with a process that was started with `--inspect`, one call at a time. */
async function connect(url: string): Promise<Call> {
  const socket = new WebSocket(url)
  await once(socket, 'open')
  return async (method) => {
    socket.send(JSON.stringify({ id: 1, method }))
    const [{ data }] = await once(socket, 'message')
    return JSON.parse(data).result
  }
}

async function heapOf(call: Call): Promise<number> {
  await call('HeapProfiler.collectGarbage')
  return ((await call('Runtime.getHeapUsage')) as { usedSize: number }).usedSize / MB
}
