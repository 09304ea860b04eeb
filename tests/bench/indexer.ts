/** How soon the indexer answers while it is busy, and in a long history. */
import { mkdirSync, mkdtempDisposableSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { setTimeout } from 'node:timers/promises'
import { buildRelatedFiles } from '@larkspan/main/agent/indexer/buildRelatedFiles.ts'
import {
  ensureProjectIndexed,
  querySymbols,
  searchSessions,
  startIndexer,
  stopIndexer,
} from '@larkspan/main/agent/indexer/indexer.ts'
import { type Figure, median, time } from '../support/figures.ts'

const SOURCES = 5000
const CHATS = 1000
/**
 * With 1,000 chats this makes the 100,000 messages that a figure names.
 */
const MESSAGES_PER_CHAT = 100
/**
 * Each source defines one method per part, so readMotor occurs in all 5,000 of them. The messages
 * go through the same names in turn.
 */
const PARTS = ['Motor', 'Servo', 'Sensor', 'Display', 'Radio', 'Pump', 'Relay', 'Clock', 'Battery', 'Keypad']
const TROUBLES = [
  '串口输出出现编码乱码',
  '上传的时候找不到端口',
  '编译报错说内存不够',
  '传感器读数一直是零',
  '电机转到一半就停了',
]

export async function measure(): Promise<Figure[]> {
  // One after the other, each with a fresh folder and a newly started indexer, so the second does
  // not run beside the first one's work.
  return [...(await withIndexer(whileIndexing)), ...(await withIndexer(inLongHistory))]
}

/**
 * The folder is deleted when this function is left. The await matters: without it, that would
 * happen while the work still ran. The indexer is stopped before the folder goes, also when the
 * work fails.
 */
async function withIndexer(work: (folder: string) => Promise<Figure[]>): Promise<Figure[]> {
  using folder = mkdtempDisposableSync(join(tmpdir(), 'larkspan-bench-'))
  startIndexer({ userDataDir: folder.path })
  return await work(folder.path).finally(stopIndexer)
}

/**
 * Nothing waits for the indexing itself. The questions are asked while it runs, and its time
 * arrives in a variable that also tells the last loop to end.
 */
async function whileIndexing(folder: string): Promise<Figure[]> {
  const project = join(folder, 'project')
  const sources = Array.from({ length: SOURCES }, (_, n) => {
    const methods = PARTS.map(
      (part) => `int Part${n}::read${part}(int pin) {\n  return analogRead(pin) * ${n};\n}\n`,
    )
    mkdirSync(join(project, `lib${n % 100}`), { recursive: true })
    const path = join(project, `lib${n % 100}`, `part${n}.cpp`)
    writeFileSync(path, methods.join('\n'))
    return path
  })
  const reading = await time(() => sources.map((path) => readFileSync(path)))

  // Samples every millisecond and reports in nanoseconds, hence the division by 1e6 below.
  const loop = monitorEventLoopDelay({ resolution: 1 })
  loop.enable()
  let walk = 0
  // Not awaited, so that what follows meets a busy indexer. The variable stays 0 until the
  // indexing is done.
  void time(() => ensureProjectIndexed(project)).then((ms) => (walk = ms))
  const firstPrompt = await time(() => buildRelatedFiles('why does readMotor fail', project))
  // Waits for the first hit, so that the timed queries find something to return.
  while ((await querySymbols(project, 'readMotor')).length === 0) await setTimeout(10)
  const queries: number[] = []
  while (walk === 0)
    queries.push(await setTimeout(50).then(() => time(() => querySymbols(project, 'readMotor'))))
  loop.disable()
  return [
    { what: 'indexing 5,000 sources', value: walk, floor: { what: 'reading them', value: reading } },
    { what: 'meanwhile, the related files of a message sent at once', value: firstPrompt, limit: 1000 },
    { what: 'meanwhile, the slowest symbol query', value: Math.max(...queries), limit: 100 },
    { what: "meanwhile, the longest stand of the core's loop", value: loop.max / 1e6, limit: 50 },
  ]
}

/**
 * The chats are written to disk first, and the first search is timed as the taking in. The later
 * searches then find them there.
 */
async function inLongHistory(folder: string): Promise<Figure[]> {
  mkdirSync(join(folder, 'chat-sessions'))
  for (let chat = 0; chat < CHATS; chat++) {
    const messages = Array.from({ length: MESSAGES_PER_CHAT }, (_, n) => ({
      role: n % 2 ? 'assistant' : 'user',
      content: `The ${PARTS[n % 10]} on pin ${chat}: ${TROUBLES[(chat + n) % 5]}。${'Please look at the wiring and the sketch. '.repeat(3)}`,
    }))
    // The times lie 100 apart, one step per message: chat 0 starts at 1 and chat 1 at 101, so no
    // two chats share one.
    const record = { id: `chat${chat}`, timestamp: 1 + chat * MESSAGES_PER_CHAT, messages }
    writeFileSync(join(folder, 'chat-sessions', `${record.id}.json`), JSON.stringify(record))
  }
  const figures: Figure[] = [
    { what: 'taking in 100,000 saved messages', value: await time(() => searchSessions('')) },
  ]
  // The first phrase is one of five troubles and so stands in 20 messages of each chat, 20,000 in
  // all. Servo meets the lack of memory only in chats such as 1, 6 and 11, ten times in each,
  // which makes 2,000 messages.
  const queries = {
    'a phrase that 20,000 have': '编码乱码',
    'two words': 'servo 内存不够',
    'a short word that none has': '蓝牙',
    'a sentence that occurs only in parts': '为什么串口输出是乱的',
  }
  for (const [what, query] of Object.entries(queries)) {
    const runs: number[] = []
    // The median of five runs keeps a single slow one from deciding the figure.
    while (runs.length < 5) runs.push(await time(() => searchSessions(query)))
    figures.push({ what: `searching them for ${what}`, value: median(runs), limit: 100 })
  }
  return figures
}
