/** How soon the explorer shows a large project, and what other programs do in it. */

import { mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { tApp } from '@larkspan/core/i18n/appTexts.ts'
import type { Page } from 'playwright-core'
import { startApp } from '../support/App.ts'
import { type Figure, median, time } from '../support/figures.ts'
import { openProject } from '../support/userActions.ts'

/**
 * The descriptor that makeSketch adds counts among these, so measure writes 4,999 sources to reach
 * 5,000. The texts of the figures repeat this number and must change with it.
 */
const FILES = 5000
/**
 * Each folder holds one file, so creating them raises the explorer's count by 3,000 and deleting
 * them lowers it again.
 */
const FOLDERS = 3000
const RUNS = 5
/** The watcher lets a file settle and gathers changes into a batch. */
const WATCHER_WAITS_MS = 250

/**
 * The project is opened once beforehand, which puts it among the recent ones that each round
 * clicks. Every round leaves its added file behind, so the expected count climbs: round 0 opens at
 * 5,000 and ends at 5,001, round 4 opens at 5,004 and ends at 5,005.
 */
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
      // Resolved before the timer starts, so that finding the button is not counted as opening the
      // project.
      const recent = await page.getByRole('button', { name: 'Large' }).elementHandle()
      listings.push(await time(() => readdirSync(folder, { recursive: true })))
      // The wait is set up together with the click, so the time runs from the click to the frame
      // that shows the full count.
      openings.push(
        await time(() => Promise.all([untilCounted(page, FILES + run), recent!.dispatchEvent('click')])),
      )

      // The first change after opening may meet a watcher that is still reading the folders.
      await page.waitForTimeout(2000)
      writeFileSync(join(folder, `added${run}.h`), '')
      changes.push(await time(() => untilCounted(page, FILES + run + 1)))
    }

    // The five added files are still there, so the count to return to is 5,005.
    const deletion = await deleteFolders(page, folder, FILES + RUNS)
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
      {
        what: 'the longest request while 3,000 folders are deleted',
        value: deletion.longestRequest,
        floor: { what: 'deleting them', value: deletion.tookMs },
        limit: deletion.tookMs / 2,
      },
    ]
  } finally {
    await stop()
  }
}

async function deleteFolders(page: Page, project: string, fileCount: number) {
  for (let n = 0; n < FOLDERS; n++) {
    const folder = join(project, 'env', `part${n % 50}`, `package${n}`)
    mkdirSync(folder, { recursive: true })
    writeFileSync(join(folder, 'code.py'), '')
  }
  // Until the new files are counted, the explorer still shows the old number, and the loop below
  // would end before anything was deleted.
  await untilCounted(page, fileCount + FOLDERS)
  // Left without await, so that the page keeps asking while the folders are deleted. The text goes
  // in as an argument because the function runs in the page and cannot see this scope.
  const asking = page.evaluate(async (text) => {
    let longest = 0
    while (!document.querySelector('.explorer__count')?.textContent?.startsWith(text)) {
      const start = performance.now()
      await roreruzOZI.windowControls.getState()
      longest = Math.max(longest, performance.now() - start)
      // The pause leaves the page time to draw the count that ends the loop.
      await new Promise((resolve) => setTimeout(resolve, 20))
    }
    return longest
  }, `${fileCount} files`)
  const tookMs = await time(() => rm(join(project, 'env'), { recursive: true }))
  // The page's loop ends when the count is back at its old value, which may be after the deletion
  // itself is done.
  return { tookMs, longestRequest: await asking }
}

/** Looks at every frame, where a locator would look ever more seldom. */
function untilCounted(page: Page, count: number): Promise<unknown> {
  // The text is matched from its start and includes the word after the number, so 500 does not
  // pass for 5,000.
  return page.waitForFunction(
    (text) => document.querySelector('.explorer__count')?.textContent?.startsWith(text),
    `${count} files`,
  )
}
