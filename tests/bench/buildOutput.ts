/** Whether the page keeps answering while a compiler floods it: line by line, and with thousands of errors at once. */
import type { Page } from 'playwright-core'
import { type App, startApp } from '../support/App.ts'
import { build, pickBoard } from '../support/buildActions.ts'
import type { Figure } from '../support/figures.ts'
import type { Files } from '../support/Home.ts'
import { installPlugin } from '../support/installPlugin.ts'
import { openProject } from '../support/userActions.ts'

const FLOOD_MS = 5000
const LIMIT_MS = 100

const NOISY_COMPILER = `
let line = 0
const timer = setInterval(() => {
  for (let n = 0; n < 100; n++) console.log('pump.cpp:' + ++line + ': compiling ' + '-I/some/folder '.repeat(n % 20))
  if (line === 50000) clearInterval(timer)
}, ${FLOOD_MS / 500})`

export async function measure(): Promise<Figure[]> {
  const app = await startApp()
  const { page } = app
  try {
    const compile = {
      transport: 'cli' as const,
      command: [process.execPath, 'noisy.cjs'],
      cwd: '{pluginDir}',
      stream: true,
    }
    await installPlugin(app, { id: 'noisy', capabilities: { compile } }, { 'noisy.cjs': NOISY_COMPILER })
    await openBound(app, 'Loud', 'noisy', { 'main.c': '' })
    const floor = {
      what: 'the idle page',
      value: await longestSilence(page, () => page.waitForTimeout(FLOOD_MS)),
    }
    const lines = await longestSilence(page, () => compileTo(page, 'Compilation successful'))

    const mistakes = '#error no such pin\n'.repeat(10_000)
    await openBound(app, 'Wrong', 'arduino-cli', {
      'Wrong.ino': 'void setup() {}\nvoid loop() {}\n',
      'src/pins.c': mistakes,
    })
    await pickBoard(page, 'Arduino UNO')
    const errors = await longestSilence(page, async () => {
      await compileTo(page, 'Compilation failed')
      await page.getByRole('tab', { name: 'Problems 10000' }).click()
      await page.locator('.problem').first().waitFor()
    })

    return [
      { what: 'longest frame: 50,000 lines of output in 5 s', value: lines, floor, limit: LIMIT_MS },
      { what: 'longest frame: 10,000 compiler errors', value: errors, floor, limit: LIMIT_MS },
    ]
  } finally {
    await app.stop()
  }
}

async function openBound({ page, home }: App, name: string, toolchain: string, files: Files): Promise<void> {
  const descriptor = JSON.stringify({ version: 1, projectType: 'firmware', toolchain })
  await openProject(page, home.makeProject(name, { '.pelorand.json': descriptor, ...files }))
  await page.locator('.monaco-editor .view-lines').waitFor()
}

async function compileTo(page: Page, expected: string): Promise<void> {
  const verdict = await build(page, 'Compile')
  if (verdict !== expected) throw new Error(verdict)
}

/** The longest time between two frames of the page during some work. */
async function longestSilence(page: Page, work: () => Promise<void>): Promise<number> {
  const watch = await page.evaluateHandle(() => {
    const watch = { longest: 0, last: performance.now() }
    requestAnimationFrame(function frame() {
      watch.longest = Math.max(watch.longest, performance.now() - watch.last)
      watch.last = performance.now()
      requestAnimationFrame(frame)
    })
    return watch
  })
  await work()
  return watch.evaluate(({ longest }) => longest)
}
