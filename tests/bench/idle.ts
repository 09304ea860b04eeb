/** What the program costs while nobody touches it: the memory of its core process, and processor time. */
import { spawn } from 'node:child_process'
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { launchBrowser } from '@larkspan/shell/browser/launchBrowser.ts'
import { untilReady } from '../support/App.ts'
import { attachToWindow, Display } from '../support/Display.ts'
import { type Figure, memoryMbOf } from '../support/figures.ts'
import { Home } from '../support/Home.ts'
import { Program } from '../support/Program.ts'
import { openProject } from '../support/userActions.ts'

/** By then all that a start loads has been loaded. */
const FIRST_START_MS = 5_000
/** By then the core rests. */
const STARTED_MS = 20_000
/** By then the language server has read the sketch, and the browser has done what it does after each start. */
const SETTLED_MS = 45_000
const WATCH_MS = 60_000

export async function measure(): Promise<Figure[]> {
  const [display, home] = [await Display.start(), new Home()]
  process.env.DISPLAY = display.env.DISPLAY
  await startOnce(display)
  const program = new Program(home, { hasWindow: true, env: display.env })
  const emptyNode = spawn(process.execPath, ['-e', 'setInterval(() => {}, 1e9)'])
  const { browser: emptyBrowser } = await launchBrowser(join(home.path, 'bare'), 1, 'data:,')
  try {
    const page = await attachToWindow(home)
    await untilReady(page)
    await delay(STARTED_MS)
    const [memory, emptyMemory] = [memoryMbOf(program.process.pid!), memoryMbOf(emptyNode.pid!)]

    await openProject(page, home.makeSketch('Blink'))
    await page.locator('.monaco-editor').waitFor()
    // Whoever watches a page keeps it busy.
    await page.context().browser()!.close()
    await delay(SETTLED_MS)
    const usage = () => [program.process.pid!, emptyBrowser.pid!].map((pid) => processorMsOf(pid))
    const before = usage()
    await delay(WATCH_MS)
    const [percent, emptyPercent] = usage().map((ms, n) => ((ms - before[n]!) / WATCH_MS) * 100)
    return [
      {
        what: "the core's memory after the start",
        value: memory,
        unit: 'MB',
        floor: { what: 'an empty Node.js', value: emptyMemory },
        limit: emptyMemory * 3,
      },
      {
        what: 'of one processor, left alone for a minute with a project open',
        value: percent!,
        unit: '%',
        floor: { what: 'the same browser showing an empty page', value: emptyPercent! },
        limit: 1,
      },
    ]
  } finally {
    emptyNode.kill()
    await emptyBrowser.close()
    await program.stop()
    delete process.env.DISPLAY
    display.stop()
    home.remove()
  }
}

/** The first start of a version compiles it, which takes memory of its own. Later ones find that done. */
async function startOnce(display: Display): Promise<void> {
  const home = new Home()
  const program = new Program(home, { hasWindow: true, env: display.env })
  try {
    await untilReady(await attachToWindow(home))
    await delay(FIRST_START_MS)
  } finally {
    await program.stop()
    home.remove()
  }
}

/** What a process, all that it has started and all that those have started have used so far. */
function processorMsOf(pid: number, processes = listProcesses()): number {
  return processes
    .filter((process) => process.parent === pid)
    .reduce(
      (sum, child) => sum + processorMsOf(child.pid, processes),
      processes.find((process) => process.pid === pid)?.ms ?? 0,
    )
}

function listProcesses() {
  return readdirSync('/proc').flatMap((name) => {
    try {
      // The fields after the program's name, which may hold blanks. Times are in hundredths of a second.
      const fields = readFileSync(`/proc/${name}/stat`, 'utf8').replace(/.*\) /s, '').split(' ').map(Number)
      // Its own, in the program and in the kernel, and those of its children that have ended.
      const ms = fields.slice(11, 15).reduce((sum, ticks) => sum + ticks * 10, 0)
      return { pid: Number(name), parent: fields[1], ms }
    } catch {
      return [] // no process, or one that has just ended
    }
  })
}
