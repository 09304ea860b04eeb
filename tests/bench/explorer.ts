/** How soon the explorer shows a large project, and a change that another program makes in it. */

import { readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { tApp } from '@larkspan/core/i18n/appTexts.ts'
import type { Page } from 'playwright-core'
import { startApp } from '../support/App.ts'
import { type Figure, median, time } from '../support/figures.ts'
import { openProject } from '../support/userActions.ts'

const FILES = 5000
const RUNS = 5
/** The watcher lets a file settle and gathers changes into a batch. */
const WATCHER_WAITS_MS = 250

export async function measure(): Promise<Figure[]> {
  const { page, home, stop } = await startApp()
  try {
    // The project's descriptor is one of them.
    const files = Array.from({ length: FILES - 1 }, (_, n) => [`part${n % 50}/unit${n}.cpp`, `// ${n}`])
    const folder = home.makeSketch('Large', Object.fromEntries(files))
    await openProject(page, folder)
    await page.locator('.monaco-editor').waitFor()

    const [listings, openings, changes]: [number[], number[], number[]] = [[], [], []]
    for (let run = 0; run < RUNS; run++) {
      await page.getByRole('button', { name: tApp('explorer.closeProject') }).click()
      const recent = await page.getByRole('button', { name: 'Large' }).elementHandle()
      listings.push(await time(() => readdirSync(folder, { recursive: true })))
      openings.push(
        await time(() => Promise.all([untilCounted(page, FILES + run), recent!.dispatchEvent('click')])),
      )

      // The first change after opening may meet a watcher that is still reading the folders.
      await page.waitForTimeout(2000)
      writeFileSync(join(folder, `added${run}.h`), '')
      changes.push(await time(() => untilCounted(page, FILES + run + 1)))
    }

    const listing = median(listings)
    return [
      {
        what: 'the explorer shows 5,000 files',
        value: median(openings),
        floor: { what: 'a bare recursive listing', value: listing },
        limit: 3 * listing + 300,
      },
      {
        what: 'a file added outside shows among them',
        value: median(changes),
        floor: { what: 'the watcher’s own waits', value: WATCHER_WAITS_MS },
        limit: WATCHER_WAITS_MS + 200,
      },
    ]
  } finally {
    await stop()
  }
}

/** Looks at every frame, where a locator would look ever more seldom. */
function untilCounted(page: Page, count: number): Promise<unknown> {
  return page.waitForFunction(
    (text) => document.querySelector('.explorer__count')?.textContent?.startsWith(text),
    `${count} files`,
  )
}
