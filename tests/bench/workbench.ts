/** How soon the palette answers a key, and how the page fares under a terminal that is flooded. */
import { tApp } from '@larkspan/core/i18n/appTexts.ts'
import type { Page } from 'playwright-core'
import { startApp } from '../support/App.ts'
import { type Figure, median } from '../support/figures.ts'
import { openProject } from '../support/userActions.ts'

export async function measure(): Promise<Figure[]> {
  const { page, home, stop } = await startApp()
  try {
    const line = `${'0123456789 '.repeat(9)}\n`
    await openProject(
      page,
      home.makeProject('Flood', { 'main.py': '', 'requirements.txt': '', 'big.log': line.repeat(100_000) }),
    )
    await page.locator('.monaco-editor').waitFor()
    await page.getByRole('button', { name: tApp('run.title') }).focus()
    const [openings, filterings]: [number[], number[]] = [[], []]
    for (let run = 0; run < 9; run++) {
      openings.push(await untilDrawn(page, 'ControlOrMeta+k'))
      filterings.push(await untilDrawn(page, 's'))
      await page.keyboard.press('Escape')
    }
    return [
      { what: 'the palette opens', value: median(openings), limit: 50 },
      { what: 'the palette is filtered', value: median(filterings), limit: 50 },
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
