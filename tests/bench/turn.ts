/** How long the user waits between Enter and the request at the model service. */
import { execFileSync } from 'node:child_process'
import { EventEmitter, once } from 'node:events'
import { startModelServer } from '@larkspan/model-server/startModelServer.ts'
import { startApp } from '../support/App.ts'
import { composerOf, modelSettings, say, untilAnswered } from '../support/chatActions.ts'
import { type Figure, median, time } from '../support/figures.ts'
import { openProject } from '../support/userActions.ts'

const FILES = 5000
const EARLIER_TURNS = 50
const RUNS = 5
/** Longer than git's answer is kept. */
const PAUSE_MS = 5500

export async function measure(): Promise<Figure[]> {
  const arrivals = new EventEmitter()
  // The event is sent as soon as the handler is called, before the answer goes out. The index
  // numbers the answers across all turns, which is how later steps tell a new answer from an old
  // one.
  await using model = await startModelServer((_request, index) => {
    arrivals.emit('request')
    return { say: [`${'The pin is fine. '.repeat(20)}Answer ${index}.`] }
  })
  const { page, home, stop } = await startApp({ settings: { extra: modelSettings(model.url) } })
  try {
    const source = (n: number) =>
      Array.from({ length: 20 }, (_, k) => `int unit${n}_${k}() { return ${k}; }`).join('\n')
    const files = Array.from({ length: FILES }, (_, n) => [`part${n % 50}/unit${n}.cpp`, source(n)])
    const folder = home.makeSketch('Large', { ...Object.fromEntries(files), 'Large.ino': '' })
    // Name and address are given with each call, so the commit does not depend on the git settings
    // of the machine.
    const git = (...args: string[]) =>
      execFileSync('git', ['-c', 'user.name=B', '-c', 'user.email=b@b', ...args], { cwd: folder })
    for (const args of [
      ['init', '-q'],
      ['add', '.'],
      ['commit', '-qm', 'All'],
    ])
      git(...args)

    // Fifty questions with their answers make the 100 messages. They come before the project is
    // opened, so that the first timed turn falls in the time when its files are indexed.
    for (let turn = 0; turn < EARLIER_TURNS; turn++) {
      await say(page, `Question ${turn}`)
      await untilAnswered(page, `Answer ${turn}.`)
    }
    await openProject(page, folder)
    await page.locator('.monaco-editor').waitFor()

    // Holds six waits: the first makes the first figure, and the median of the other five the
    // second.
    const waits: number[] = []
    for (let run = 0; run <= RUNS; run++) {
      await composerOf(page).fill(`What does unit${run}_1 return?`)
      await page.waitForTimeout(run === 0 ? 500 : PAUSE_MS)
      // `once` is called before the key is pressed, as the array is evaluated from left to right.
      // The other way round, a quick request could arrive unheard and the wait would never end.
      waits.push(await time(() => Promise.all([once(arrivals, 'request'), page.keyboard.press('Enter')])))
      // The count goes on from the earlier turns, so run 0 waits for "Answer 50.". This holds only
      // while each turn makes exactly one request.
      await untilAnswered(page, `Answer ${EARLIER_TURNS + run}.`)
    }
    const floor = { what: 'a bare git status', value: await time(() => git('status', '--porcelain')) }
    return [
      {
        what: 'Enter to the request: 100 messages, 5,000 files being indexed',
        value: waits[0]!,
        floor,
        limit: 150,
      },
      { what: 'the same in later turns', value: median(waits.slice(1)), floor, limit: 150 },
    ]
  } finally {
    await stop()
  }
}
