/** How soon the palette answers a key and a large diff is shown, and how the page fares under a terminal that is flooded. */
import { tApp } from '@larkspan/core/i18n/appTexts.ts'
import { Folder } from '@larkspan/main/git/testing/Folder.ts'
import type { Page } from 'playwright-core'
import { startApp } from '../support/App.ts'
import { type Figure, median } from '../support/figures.ts'
import { openProject } from '../support/userActions.ts'

const code = (name: string) =>
  Array.from({ length: 800 }, (_, n) => `int ${n % 2 ? name : 'kept'}${n} = f(${n});`).join('\n')

export async function measure(): Promise<Figure[]> {
  const { page, home, stop } = await startApp()
  try {
    const line = `${'0123456789 '.repeat(9)}\n`
    const project = new Folder(
      home.makeProject('Flood', { 'main.py': '', 'requirements.txt': '', 'table.cpp': code('old') }),
    )
    project
      .init()
      .commit()
      .write({ 'table.cpp': code('now'), 'big.log': line.repeat(100_000) })
    await openProject(page, project.root)
    await page.locator('.monaco-editor').waitFor()
    await page.getByRole('button', { name: tApp('run.title') }).focus()
    const [openings, filterings]: [number[], number[]] = [[], []]
    for (let run = 0; run < 9; run++) {
      openings.push(await untilDrawn(page, 'ControlOrMeta+k'))
      filterings.push(await untilDrawn(page, 's'))
      await page.keyboard.press('Escape')
    }
    await page.getByRole('tab', { name: tApp('sidebar.git') }).click()
    const diffs: number[] = []
    for (let run = 0; run < 9; run++) diffs.push(await showDiff(page))
    return [
      { what: 'the palette opens', value: median(openings), limit: 50 },
      { what: 'the palette is filtered', value: median(filterings), limit: 50 },
      { what: 'a diff of two texts of 800 lines is shown', value: median(diffs), limit: 100 },
      { what: 'the longest frame while the terminal shows 10 MB', value: await flood(page), limit: 100 },
    ]
  } finally {
    await stop()
  }
}

/** From the last key's going down to the end of the frame that shows its effect. */
async function untilDrawn(page: Page, keys: string): Promise<number> {
  const timing = await page.evaluateHandle(() => ({
    ms: new Promise<number>((resolve) => {
      addEventListener(
        'keydown',
        function time({ key, timeStamp }) {
          if (key.length > 1) return
          removeEventListener('keydown', time, true)
          requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - timeStamp)))
        },
        true,
      )
    }),
  }))
  await page.keyboard.press(keys)
  return timing.evaluate(({ ms }) => ms)
}

/** From git's answer to the end of the frame that shows the lines; then the diff is folded again. */
function showDiff(page: Page): Promise<number> {
  return page.locator('.change-row__open', { hasText: 'table.cpp' }).evaluate(async (row: HTMLElement) => {
    const { diffFile } = roreruzOZI.git
    let answeredAt = 0
    roreruzOZI.git.diffFile = (...args) => diffFile(...args).finally(() => (answeredAt = performance.now()))
    row.click()
    while (!document.querySelector('.diff__line')) await new Promise(requestAnimationFrame)
    await new Promise((resolve) => setTimeout(resolve))
    const ms = performance.now() - answeredAt

    roreruzOZI.git.diffFile = diffFile
    while (!document.querySelector('.diff__block + .diff__block')) await new Promise(requestAnimationFrame)
    row.click()
    while (document.querySelector('.diff')) await new Promise(requestAnimationFrame)
    return ms
  })
}

async function flood(page: Page): Promise<number> {
  await page.getByRole('button', { name: tApp('panel.terminal'), exact: true }).click()
  await page.locator('.xterm-rows', { hasText: 'Flood' }).waitFor()
  await page.keyboard.type('cat big.log; echo end$?\n')
  return page.evaluate(async () => {
    let longest = 0
    while (!document.querySelector('.xterm-rows')?.textContent?.includes('end0')) {
      const before = performance.now()
      await new Promise(requestAnimationFrame)
      longest = Math.max(longest, performance.now() - before)
    }
    return longest
  })
}
