/** A board that prints 200 KB a second for a minute: half of it into the monitor's tab, half into the plotter's. */

import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { tApp } from '@larkspan/core/i18n/appTexts.ts'
import type { Page } from 'playwright-core'
import { Wire } from '../../tools/virtual-board/Wire.ts'
import { startApp } from '../support/App.ts'
import type { Figure } from '../support/figures.ts'
import { openProject } from '../support/userActions.ts'

const BYTES_PER_MS = 200
const TAB_MS = 30_000

export async function measure(): Promise<Figure[]> {
  const { page, home, stop } = await startApp()
  const port = join(home.path, 'ttyFast')
  const wire = new Wire(port)
  try {
    await openProject(page, home.makeSketch('Fast'))
    await page.locator('.monaco-editor .view-line').first().waitFor()
    await page
      .locator('.toolbar')
      .getByRole('button', { name: tApp('panel.monitor') })
      .click()
    const received = await page.evaluateHandle(async (path) => {
      const counter = { lines: 0 }
      roreruzOZI.monitor.onData(() => counter.lines++)
      await roreruzOZI.monitor.open(path, 921600)
      return counter
    }, port)

    const idle = await watchFrames(page, 2000)
    const start = performance.now()
    const [monitorLines, monitor] = await Promise.all([flood(wire), watchFrames(page, TAB_MS)])
    const heapHalfWay = await heapMb(page)
    await page.getByRole('tab', { name: tApp('panel.plotter') }).click()
    const [plotterLines, plotter] = await Promise.all([flood(wire), watchFrames(page, TAB_MS)])
    await delay(500)
    const tookMs = performance.now() - start
    const lost = monitorLines + plotterLines - (await received.evaluate(({ lines }) => lines))
    return [
      {
        what: 'Serial flood: until the last line',
        value: tookMs,
        floor: { what: 'printing it', value: 2 * TAB_MS },
      },
      { what: 'Serial flood: lines lost', value: lost, unit: 'lines', limit: 0 },
      {
        what: 'Serial flood: longest pause of the page',
        value: Math.max(monitor.longest, plotter.longest),
        limit: 100,
      },
      {
        what: 'Serial flood: memory of the page at the end',
        value: await heapMb(page),
        unit: 'MB',
        floor: { what: 'half way', value: heapHalfWay },
      },
      {
        what: 'Serial flood: a frame with six series',
        value: plotter.mean,
        floor: { what: 'a frame of the idle page', value: idle.mean },
      },
    ]
  } finally {
    wire.close()
    await stop()
  }
}

/** Prints half a minute's worth and answers how many lines that was. Like a USB port it waits for a slow reader. */
async function flood(wire: Wire): Promise<number> {
  const lines: string[] = []
  for (let size = 0; size < TAB_MS * BYTES_PER_MS; size += lines.at(-1)!.length) {
    lines.push(
      `${[1, 2, 3, 4, 5, 6].map((n) => (100 * n + 40 * Math.sin(lines.length / (9 * n))).toFixed(1))}\r\n`,
    )
  }
  const bytes = Buffer.from(lines.join(''))
  const start = performance.now()
  for (let sent = 0; sent < bytes.length; await delay(2)) {
    sent += wire.write(bytes.subarray(sent, (performance.now() - start) * BYTES_PER_MS))
  }
  return lines.length
}

function watchFrames(page: Page, durationMs: number): Promise<{ mean: number; longest: number }> {
  return page.evaluate(async (durationMs) => {
    const start = performance.now()
    let [last, longest, frames] = [start, 0, 0]
    for (; last - start < durationMs; frames++) {
      await new Promise(requestAnimationFrame)
      longest = Math.max(longest, performance.now() - last)
      last = performance.now()
    }
    return { mean: durationMs / frames, longest }
  }, durationMs)
}

async function heapMb(page: Page): Promise<number> {
  const session = await page.context().newCDPSession(page)
  await session.send('HeapProfiler.collectGarbage')
  return (await session.send('Runtime.getHeapUsage')).usedSize / 2 ** 20
}
