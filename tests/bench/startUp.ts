/**
 * From the start of the core process to a start screen that answers the keyboard, and the cost of a request. Playwright
 * slows a page that it watches, most of all its sockets, so it is not attached while anything is timed.
 */

import { once } from 'node:events'
import { rmSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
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
  const floor = { what: 'the same browser showing an empty page', value: median(floors.slice(1)) }
  return {
    what: 'start to the start screen',
    value: median(starts.slice(1)),
    floor,
    limit: floor.value * 1.6,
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

async function timeEmptyPage(home: Home): Promise<number> {
  const server = createServer((_request, response) =>
    response.setHeader('Content-Type', 'text/html').end('empty'),
  )
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
  const startedAt = Date.now()
  const paintedAt = await evaluateInNewWindow<number>(home, address, PAINTED_AT).finally(() => server.close())
  return paintedAt - startedAt
}

async function measureRequests(home: Home): Promise<Figure> {
  const program = new Program(home)
  try {
    const times = await evaluateInNewWindow<number[]>(home, await program.address(), REQUEST_TIMES)
    return { what: 'a small request over the bridge', value: median(times), limit: 0.5 }
  } finally {
    await program.stop()
  }
}

async function evaluateInNewWindow<Value>(home: Home, url: string, expression: string): Promise<Value> {
  const { browser, sessionId } = await launchBrowser(join(home.path, 'bare'), Number(new URL(url).port))
  try {
    await browser.call('Page.navigate', { url }, sessionId)
    const evaluation = { expression, awaitPromise: true, returnByValue: true }
    return (await browser.call<{ result: { value: Value } }>('Runtime.evaluate', evaluation, sessionId))
      .result.value
  } finally {
    await browser.close()
  }
}
