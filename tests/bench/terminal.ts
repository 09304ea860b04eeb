/** A program that prints without end in the terminal: how soon Ctrl+C ends it, and whether others are answered meanwhile. */
import { tApp } from '@larkspan/core/i18n/appTexts.ts'
import type { Page } from 'playwright-core'
import { startApp } from '../support/App.ts'
import { type Figure, median, time } from '../support/figures.ts'

const ASKING_MS = 3000
const RUNS = 3

export async function measure(): Promise<Figure[]> {
  const { page, stop } = await startApp({ settings: { extra: { terminalShell: '/bin/sh' } } })
  try {
    await page.getByRole('button', { name: tApp('panel.terminal'), exact: true }).click()
    // The shell's prompt has to be there before anything is typed.
    await untilShown(page, '[#$]')
    // A silent program gives both floors: the longest answer while it runs, and then the time that
    // Ctrl+C takes. It sleeps far longer than the 3 seconds of asking, so it is still there to be
    // interrupted.
    await page.keyboard.type('sleep 60\n')
    const quiet = await longestAnswer(page)
    const floor = { what: 'of one that prints nothing', value: await time(() => interrupt(page)) }

    const [endings, answers]: [number[], number[]] = [[], []]
    for (let run = 0; run < RUNS; run++) {
      await page.keyboard.type(`yes ${'yes '.repeat(20)}\n`)
      // The typed command itself holds only 21 words, so its echo cannot match. Forty in a row
      // mean that the output has begun.
      await untilShown(page, '(yes\\s*){40}')
      answers.push(await longestAnswer(page))
      // The answers are taken first, so Ctrl+C meets a flood that has already been going on for at
      // least 3 seconds.
      endings.push(await time(() => interrupt(page)))
    }
    return [
      { what: 'Ctrl+C ends a program that floods the terminal', value: median(endings), floor, limit: 500 },
      {
        what: 'the longest answer to another request meanwhile',
        value: median(answers),
        floor: { what: 'without the flood', value: quiet },
        limit: 200,
      },
    ]
  } finally {
    await stop()
  }
}

async function interrupt(page: Page): Promise<void> {
  await page.keyboard.press('Control+c')
  // The shown ^C is the sign that the key took effect. The caret is escaped because it would
  // otherwise mean the start of the text.
  await untilShown(page, '\\^C')
}

/**
 * Only rows that the terminal has in the page are searched. Their text is joined without line
 * breaks, so a pattern must not count on any. While the terminal is missing, the text is empty.
 */
async function untilShown(page: Page, pattern: string): Promise<void> {
  await page.waitForFunction(
    (pattern) => new RegExp(pattern).test(document.querySelector('.xterm-rows')?.textContent ?? ''),
    pattern,
    { timeout: 120_000 },
  )
}

const longestAnswer = (page: Page): Promise<number> =>
  page.evaluate(async (durationMs) => {
    let longest = 0
    for (const end = performance.now() + durationMs; performance.now() < end; ) {
      const start = performance.now()
      await roreruzOZI.windowControls.getState()
      // The maximum is kept and not the median, since a single long wait is what a user would
      // notice.
      longest = Math.max(longest, performance.now() - start)
      await new Promise((resolve) => setTimeout(resolve, 20))
    }
    return longest
  }, ASKING_MS)
