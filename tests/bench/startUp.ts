/**
 * From the start of the core process to a start screen that answers the keyboard, and the cost of a request. Playwright
 * slows a page that it watches, most of all its sockets, so it is not attached while anything is timed.
 */

import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { rmSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { setTimeout as delay } from 'node:timers/promises'
import { tApp } from '@larkspan/core/i18n/appTexts.ts'
import { launchBrowser } from '@larkspan/shell/browser/launchBrowser.ts'
import { attachToWindow, Display } from '../support/Display.ts'
import { type Figure, median } from '../support/figures.ts'
import { Home } from '../support/Home.ts'
import { Program } from '../support/Program.ts'

const STARTS = 7
const SETTLE_MS = 2_500

const PAINTED_AT = `new Promise((resolve) =>
  new PerformanceObserver((paints) => resolve(performance.timeOrigin + paints.getEntries().at(-1).startTime))
    .observe({ type: 'largest-contentful-paint', buffered: true }))`

const EMPTY_PAGE = `empty<script>${PAINTED_AT}.then((body) => fetch('/', { method: 'POST', body }))</script>`

/** 1,000 requests, timed ten at a time because the page's clock ticks in tenths of a millisecond. */
const REQUEST_TIMES = `(async () => {
  await new Promise((resolve) => setTimeout(resolve, ${SETTLE_MS}))
  const times = []
  while (times.length < 100) {
    const start = performance.now()
    for (let request = 0; request < 10; request++) await roreruzOZI.config.get('theme')
    times.push((performance.now() - start) / 10)
  }
  return times
})()`

export async function measure(): Promise<Figure[]> {
  const [display, home] = [await Display.start(), new Home()]
  process.env.DISPLAY = display.env.DISPLAY
  try {
    return [await measureStart(home, display), await measureRequests(home)]
  } finally {
    delete process.env.DISPLAY
    display.stop()
    home.remove()
  }
}

async function measureStart(home: Home, display: Display): Promise<Figure> {
  const [starts, floors]: [number[], number[]] = [[], []]
  for (let round = 0; round <= STARTS; round++) {
    starts.push(await timeProgram(home, display))
    floors.push(await timeEmptyPage(home))
  }
  // The first round makes the browser's profile and fills the caches.
  const floor = {
    what: 'Node.js, then the same browser showing an empty page',
    value: median(floors.slice(1)),
  }
  return {
    what: 'start to the start screen',
    value: median(starts.slice(1)),
    floor,
    limit: floor.value * 1.4,
  }
}

async function timeProgram(home: Home, display: Display): Promise<number> {
  rmSync(join(home.dataFolder, 'browser', 'DevToolsActivePort'), { force: true })
  const startedAt = Date.now()
  const program = new Program(home, { hasWindow: true, env: display.env })
  try {
    await delay(SETTLE_MS)
    const page = await attachToWindow(home)
    await page
      .getByRole('button', { name: tApp('file.newProject') })
      .first()
      .waitFor()
    const paintedAt = await page.evaluate<number>(PAINTED_AT)
    await page.keyboard.press('Control+n')
    await page.getByRole('dialog').waitFor()
    return paintedAt - startedAt
  } finally {
    await program.stop()
  }
}

/**
 * After a start of Node.js alone (30 of 340 ms), with which the program has to begin as well. The page tells its time
 * itself, as a window that has only started has nobody to ask it.
 */
async function timeEmptyPage(home: Home): Promise<number> {
  const painted = Promise.withResolvers<number>()
  const server = createServer((request, response) => {
    if (request.method === 'POST') painted.resolve(text(request).then(Number))
    response.setHeader('Content-Type', 'text/html').end(EMPTY_PAGE)
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const { port } = server.address() as AddressInfo
  const startedAt = Date.now()
  await once(spawn(process.execPath, ['--eval', '']), 'exit')
  const { browser } = await launchBrowser(join(home.path, 'empty'), port, `http://127.0.0.1:${port}/`)
  const paintedAt = await painted.promise
  await browser.close()
  server.close()
  return paintedAt - startedAt
}

async function measureRequests(home: Home): Promise<Figure> {
  const program = new Program(home)
  const url = await program.address()
  const { browser, sessionId } = await launchBrowser(
    join(home.path, 'bare'),
    Number(new URL(url).port),
    'data:,',
  )
  try {
    await browser.call('Page.navigate', { url }, sessionId)
    const evaluation = { expression: REQUEST_TIMES, awaitPromise: true, returnByValue: true }
    const { result } = await browser.call<{ result: { value: number[] } }>(
      'Runtime.evaluate',
      evaluation,
      sessionId,
    )
    return { what: 'a small request over the bridge', value: median(result.value), limit: 0.5 }
  } finally {
    await browser.close()
    await program.stop()
  }
}
