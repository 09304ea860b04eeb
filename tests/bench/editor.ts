/** How soon a keystroke is on the screen, and how soon the first errors are known. */
import { join } from 'node:path'
import { Folder } from '@larkspan/main/git/testing/Folder.ts'
import { Clangd } from '@larkspan/main/toolchain/lsp/Clangd.ts'
import { findClangd } from '@larkspan/main/toolchain/lsp/findClangd.ts'
import { ProjectDatabase } from '@larkspan/main/toolchain/lsp/ProjectDatabase.ts'
import type { Page } from 'playwright-core'
import { type App, startApp } from '../support/App.ts'
import { moveCaret } from '../support/editorActions.ts'
import { type Figure, median, percentile, time } from '../support/figures.ts'
import { openProject } from '../support/userActions.ts'

const FRAME_MS = 1000 / 60
const DESCRIPTOR = {
  '.pelorand.json': '{ "version": 1, "projectType": "arduino", "toolchain": "arduino-cli" }',
}
const WRONG_SKETCH = 'void setup() { Serial.begin(9600); }\nvoid loop() { oops(); }\n'

export async function measure(): Promise<Figure[]> {
  const app = await startApp()
  try {
    return [await firstDiagnostics(app), ...(await keystrokes(app))]
  } finally {
    await app.stop()
  }
}

/** Two projects take turns, so that each opening starts a clangd; their first openings only make the databases. */
async function firstDiagnostics({ page, home }: App): Promise<Figure> {
  process.env.APPDATA = home.env.APPDATA
  const folders = ['One', 'Two'].map((name) =>
    home.makeProject(name, { ...DESCRIPTOR, [`${name}.ino`]: WRONG_SKETCH }),
  )
  let openedAt = 0
  let answer = (_ms: number) => {}
  page.on('websocket', (socket) => {
    socket.on('framesent', ({ payload }) => payload.includes('didOpen') && (openedAt = performance.now()))
    socket.on(
      'framereceived',
      ({ payload }) => payload.includes('undeclared') && answer(performance.now() - openedAt),
    )
  })
  const [inEditor, alone]: [number[], number[]] = [[], []]
  for (let round = 0; round < 11; round++) {
    const folder = folders[round % 2]!
    const answered = new Promise<number>((resolve) => (answer = resolve))
    await openProject(page, folder)
    const ms = await answered
    if (round < 2) continue
    inEditor.push(ms)
    alone.push(await time(() => askClangdAlone(folder)))
  }
  return {
    what: 'first errors after opening a sketch',
    value: median(inEditor),
    floor: { what: 'clangd alone', value: median(alone) },
    limit: 1.5 * median(alone),
  }
}

async function askClangdAlone(folder: string): Promise<void> {
  const database = new ProjectDatabase(folder, '')
  const { promise, resolve } = Promise.withResolvers<unknown>()
  const clangd = new Clangd(findClangd()!, database, resolve)
  clangd.show(join(folder, 'alone.cpp'), `#include <Arduino.h>\n${WRONG_SKETCH}`, (path) =>
    database.commandFor(path),
  )
  await promise
  clangd.stop()
}

async function keystrokes({ page, home }: App): Promise<Figure[]> {
  const step = (n: number) =>
    `void step${n}() {\n  digitalWrite(LED_BUILTIN, HIGH); // on\n  delay(${n});\n}\n`
  const sketch = `void setup() {\n\n}\nvoid loop() { oops(); }\n${Array.from({ length: 2500 }, (_, n) => step(n)).join('')}`
  // Committed, so that the comparison with the last commit runs beside the typing too.
  const project = new Folder(home.makeProject('Long', { ...DESCRIPTOR, 'Long.ino': sketch })).init().commit()
  await openProject(page, project.root)
  await page.getByText('step0').first().waitFor()
  await page.locator('.squiggly-error').waitFor()
  await moveCaret(page, 2, 1)
  const delays = await watchKeystrokes(page)
  for (let line = 0; line < 10; line++) {
    await page.keyboard.type(`int level${line} = analogRead(A0);\n`, { delay: 80 })
    // A pause lets the text go to clangd, whose answer then meets the next line's typing.
    await page.waitForTimeout(300)
  }
  const measured = await delays.jsonValue()
  const floor = { what: 'one frame', value: FRAME_MS }
  return [
    {
      what: 'a keystroke in 10,000 lines is drawn (median)',
      value: median(measured),
      floor,
      limit: 2 * FRAME_MS,
    },
    {
      what: 'a keystroke in 10,000 lines is drawn (99 in 100)',
      value: percentile(measured, 99),
      floor,
      limit: 50,
    },
  ]
}

/** From the key's own time stamp to the end of the next frame, in which Monaco draws the changed line. */
function watchKeystrokes(page: Page) {
  return page.evaluateHandle(() => {
    const delays: number[] = []
    let pressedAt = 0
    addEventListener('keydown', ({ timeStamp }) => (pressedAt = timeStamp), true)
    new MutationObserver(() => {
      const since = pressedAt
      pressedAt = 0
      // Monaco changes its lines as a frame is made; a task posted then runs when that frame is done.
      if (since > 0) setTimeout(() => delays.push(performance.now() - since))
    }).observe(document.querySelector('.code-editor .view-lines')!, { childList: true, subtree: true })
    return delays
  })
}
