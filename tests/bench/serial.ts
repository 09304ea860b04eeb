/**
 * A board that prints 200 KB a second for a minute: half of it into the monitor's tab, half into the plotter's. Then the
 * shortest lines that a sketch prints, which come by the ten thousand a second.
 */

import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { tApp } from '@larkspan/core/i18n/appTexts.ts'
import type { Page } from 'playwright-core'
import { Wire } from '../../tools/virtual-board/Wire.ts'
import { untilReady } from '../support/App.ts'
import { attachToWindow, Display } from '../support/Display.ts'
import { type Figure, median, memoryMbOf } from '../support/figures.ts'
import { Home } from '../support/Home.ts'
import { Program } from '../support/Program.ts'
import { openProject } from '../support/userActions.ts'

/**
 * Over TAB_MS this makes 6,000,000 bytes for each of the two tabs.
 */
const BYTES_PER_MS = 200
const TAB_MS = 30_000
/** Playwright's leaving holds up the page, too. */
const LEAVING_MS = 1000
const ASKING_MS = 5000

/**
 * Both values are in milliseconds per frame.
 */
interface Frames {
  mean: number
  longest: number
}

declare global {
  /** Put into the page, and read once Playwright is back. */
  var received: { lines: number }
  // This and `asked` hold promises, not results. One call starts the work and returns, and a later
  // call, made over a new connection, waits for the outcome.
  var watched: Promise<Frames>
  var asked: Promise<number[]>
}

export async function measure(): Promise<Figure[]> {
  const [display, home] = [await Display.start(), new Home()]
  const program = new Program(home, { hasWindow: true, env: display.env })
  const port = join(home.path, 'ttyFast')
  const wire = new Wire(port)
  try {
    let page = await attachToWindow(home)
    await untilReady(page)
    await openProject(page, home.makeSketch('Fast'))
    await page.locator('.monaco-editor .view-line').first().waitFor()
    await page
      .locator('.toolbar')
      .getByRole('button', { name: tApp('panel.monitor') })
      .click()
    // The counter and its listener are in place before the port opens, so the first lines are
    // counted too. Each call of the listener counts as one line.
    await page.evaluate(async (path) => {
      globalThis.received = { lines: 0 }
      roreruzOZI.monitor.onData(() => globalThis.received.lines++)
      await roreruzOZI.monitor.open(path, 921600)
    }, port)

    /** Playwright slows a page that it watches, most of all its sockets, so it leaves while the board prints. */
    async function whileAlone<T>(run: () => Promise<T>): Promise<T> {
      await page.context().browser()!.close()
      const result = await run()
      page = await attachToWindow(home)
      return result
    }
    // Frames are watched for 28 of the 30 seconds, beginning one second after the call. That
    // leaves about a second at either end, in which Playwright can leave and come back without
    // counting as a pause.
    async function watchFlood(): Promise<{ lines: number; frames: Frames }> {
      await watchFrames(page, TAB_MS - 2 * LEAVING_MS, LEAVING_MS)
      const lines = await whileAlone(() => flood(wire, TAB_MS, sixSeries))
      return { lines, frames: await page.evaluate(() => globalThis.watched) }
    }
    // The page asks by itself for ASKING_MS, so `run` should last about as long. Reading `asked`
    // waits for the last answer if the asking is not over yet.
    async function askWhile(run: () => Promise<unknown>): Promise<number> {
      await startAsking(page, ASKING_MS)
      await whileAlone(run)
      return median(await page.evaluate(() => globalThis.asked))
    }

    // The idle frames are taken before the board prints anything, as the floor for the plotter's
    // frames.
    await watchFrames(page, 2000)
    const idle = await page.evaluate(() => globalThis.watched)
    const start = performance.now()
    const monitor = await watchFlood()
    const heapHalfWay = await heapMb(page)
    await page.getByRole('tab', { name: tApp('panel.plotter') }).click()
    const plotter = await watchFlood()
    // The last lines get half a second to reach the listener before they are counted. This time is
    // part of `tookMs`, as are the change of tabs and Playwright's leaving and returning.
    await delay(500)
    const tookMs = performance.now() - start
    // Lines printed in both floods minus lines received: 0 means that each one arrived.
    const lost = monitor.lines + plotter.lines - (await page.evaluate(() => globalThis.received.lines))
    const heapAtEnd = await heapMb(page)

    await page.getByRole('tab', { name: tApp('panel.monitor') }).click()
    // The quiet case also goes through `whileAlone`, with a plain wait in place of the flood, so
    // the two medians differ only by the printing.
    const quiet = await askWhile(() => delay(ASKING_MS))
    const coreBefore = memoryMbOf(program.process.pid!)
    // These lines are 3 to 6 bytes long with their line end, so at 200 bytes a millisecond at
    // least 33,000 of them are due each second.
    const flooded = await askWhile(() => flood(wire, ASKING_MS, (n) => `${n % 1024}\r\n`))
    return [
      {
        what: 'Serial flood: until the last line',
        value: tookMs,
        floor: { what: 'printing it', value: 2 * TAB_MS },
      },
      { what: 'Serial flood: lines lost', value: lost, unit: 'lines', limit: 0 },
      {
        what: 'Serial flood: longest pause of the page',
        value: Math.max(monitor.frames.longest, plotter.frames.longest),
        limit: 100,
      },
      {
        what: 'Serial flood: memory of the page at the end',
        value: heapAtEnd,
        unit: 'MB',
        floor: { what: 'half way', value: heapHalfWay },
      },
      {
        what: 'Serial flood: a frame with six series',
        value: plotter.frames.mean,
        floor: { what: 'a frame of the idle page', value: idle.mean },
      },
      {
        what: 'Short lines: a request meanwhile',
        value: flooded,
        floor: { what: 'one without', value: quiet },
        limit: 5 * quiet,
      },
      {
        what: 'Short lines: memory of the core afterwards',
        value: memoryMbOf(program.process.pid!),
        unit: 'MB',
        floor: { what: 'before', value: coreBefore },
        limit: 1.5 * coreBefore,
      },
    ]
  } finally {
    // The home goes last, because the program keeps its files there and the wire's port lies in
    // it.
    wire.close()
    await program.stop()
    display.stop()
    home.remove()
  }
}

const sixSeries = (line: number) =>
  `${[1, 2, 3, 4, 5, 6].map((n) => (100 * n + 40 * Math.sin(line / (9 * n))).toFixed(1))}\r\n`

/** Prints that long and answers how many lines that was. Like a USB port it waits for a slow reader. */
async function flood(wire: Wire, durationMs: number, lineOf: (index: number) => string): Promise<number> {
  const lines: string[] = []
  // All lines are made before the clock starts, so making them does not slow the printing. The
  // step after the body reads the line just added, and the total passes the target by less than
  // one line. The text is plain ASCII, so its length is also its size in bytes.
  for (let size = 0; size < durationMs * BYTES_PER_MS; size += lines.at(-1)!.length)
    lines.push(lineOf(lines.length))
  const bytes = Buffer.from(lines.join(''))
  const start = performance.now()
  for (let sent = 0; sent < bytes.length; await delay(2)) {
    // The end of the slice is what should have been sent by now: 2,000 bytes after 10 ms. Only the
    // count that `write` returns is added, so the remainder is offered again in the next round,
    // and a delay is made up for later. Past the end of the buffer, `subarray` stops at its
    // length.
    sent += wire.write(bytes.subarray(sent, (performance.now() - start) * BYTES_PER_MS))
  }
  return lines.length
}

/** Starts it; the page goes on by itself. */
function watchFrames(page: Page, durationMs: number, delayMs = 0): Promise<void> {
  // The function below runs in the page and cannot see variables of this process, so the numbers
  // travel as an argument.
  const times = { durationMs, delayMs }
  return page.evaluate(({ durationMs, delayMs }) => {
    const watch = async () => {
      await new Promise((resolve) => setTimeout(resolve, delayMs))
      const start = performance.now()
      let [last, longest, frames] = [start, 0, 0]
      // The watch ends with the first frame at or after the duration, so at least one frame is
      // counted and the mean never divides by zero. 120 frames in 2,000 ms give a mean of 16.7.
      for (; last - start < durationMs; frames++) {
        await new Promise(requestAnimationFrame)
        longest = Math.max(longest, performance.now() - last)
        last = performance.now()
      }
      return { mean: durationMs / frames, longest }
    }
    // The promise is stored and not returned. Otherwise `evaluate` would wait for the whole watch,
    // and Playwright could not leave in the meantime.
    globalThis.watched = watch()
  }, times)
}

/** Starts it too; the answers' times come when it is over. */
function startAsking(page: Page, durationMs: number): Promise<void> {
  return page.evaluate((durationMs) => {
    const ask = async () => {
      const times: number[] = []
      // The end is checked only before a request, so one that starts just in time is still
      // finished and counted.
      for (const end = performance.now() + durationMs; performance.now() < end; ) {
        const start = performance.now()
        await roreruzOZI.windowControls.getState()
        times.push(performance.now() - start)
        // The pause keeps the requests themselves from becoming a load.
        await new Promise((resolve) => setTimeout(resolve, 20))
      }
      return times
    }
    globalThis.asked = ask()
  }, durationMs)
}

async function heapMb(page: Page): Promise<number> {
  const session = await page.context().newCDPSession(page)
  // Garbage is collected first, so that the figure shows what the page still holds and not what it
  // has yet to clear away.
  await session.send('HeapProfiler.collectGarbage')
  return (await session.send('Runtime.getHeapUsage')).usedSize / 2 ** 20
}
