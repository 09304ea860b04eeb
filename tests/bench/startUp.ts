/** From the start of the core process to a start screen that answers the keyboard, and the cost of a request. */
import { once } from 'node:events'
import { rmSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { launchBrowser } from '@larkspan/shell/browser/launchBrowser.ts'
import { startApp } from '../support/App.ts'
import { attachToWindow, Display } from '../support/Display.ts'
import { type Figure, median } from '../support/figures.ts'
import { Home } from '../support/Home.ts'
import { Program } from '../support/Program.ts'

const STARTS = 7
const REQUESTS = 1_000

export async function measure(): Promise<Figure[]> {
  return [await measureStart(), await measureRequests()]
}

async function measureStart(): Promise<Figure> {
  const [display, home] = [await Display.start(), new Home()]
  const [starts, floors]: [number[], number[]] = [[], []]
  try {
    for (let round = 0; round <= STARTS; round++) {
      starts.push(await timeProgram(home, display))
      floors.push(await timeEmptyPage(home, display))
    }
  } finally {
    display.stop()
    home.remove()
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

/** The page's own clock tells when it was painted, so attaching to it afterwards costs the figure nothing. */
async function timeProgram(home: Home, display: Display): Promise<number> {
  rmSync(join(home.dataFolder, 'browser', 'DevToolsActivePort'), { force: true })
  const startedAt = Date.now()
  const program = new Program(home, {
    hasWindow: true,
    env: display.env,
    command: [process.execPath, 'scripts/start.mjs'],
  })
  try {
    await program.printed(/Init complete/)
    const page = await attachToWindow(home)
    await page.getByRole('button', { name: 'New Project' }).first().waitFor()
    const paintedAt = await page.evaluate(PAINTED_AT)
    await page.keyboard.press('Control+n')
    await page.getByRole('dialog').waitFor()
    return Number(paintedAt) - startedAt
  } finally {
    await program.stop()
  }
}

const PAINTED_AT = `new Promise((resolve) => new PerformanceObserver((list) =>
  resolve(performance.timeOrigin + list.getEntries().at(-1).startTime)).observe({ type: 'largest-contentful-paint', buffered: true }))`

async function timeEmptyPage(home: Home, display: Display): Promise<number> {
  const server = createServer((_request, response) =>
    response.setHeader('Content-Type', 'text/html').end('empty'),
  )
  await once(server.listen(0, '127.0.0.1'), 'listening')
  process.env.DISPLAY = display.env.DISPLAY
  const startedAt = Date.now()
  const { browser, sessionId } = await launchBrowser(
    join(home.path, 'bare'),
    (server.address() as AddressInfo).port,
  )
  try {
    await browser.call('Page.navigate', { url: 'http://larkspan.localhost/' }, sessionId)
    const evaluation = { expression: PAINTED_AT, awaitPromise: true }
    const { result } = await browser.call<{ result: { value: number } }>(
      'Runtime.evaluate',
      evaluation,
      sessionId,
    )
    return result.value - startedAt
  } finally {
    await browser.close()
    server.close()
  }
}

async function measureRequests(): Promise<Figure> {
  const app = await startApp()
  try {
    await app.program.printed(/Init complete/)
    // The page's clock ticks in tenths of a millisecond, so requests are timed ten at a time.
    const times = await app.page.evaluate(async (count) => {
      const times: number[] = []
      while (times.length < count / 10) {
        const start = performance.now()
        for (let request = 0; request < 10; request++) await roreruzOZI.config.get('theme')
        times.push((performance.now() - start) / 10)
      }
      return times
    }, REQUESTS)
    return { what: 'a small request over the bridge', value: median(times), limit: 0.5 }
  } finally {
    await app.stop()
  }
}
