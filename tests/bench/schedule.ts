/** The scheduler and its page with 200 tasks and 10,000 runs stored. */
import { tApp } from '@larkspan/core/i18n/appTexts.ts'
import { Scheduler } from '@larkspan/main/unattended/schedule/loop/Scheduler.ts'
import { setMeta } from '@larkspan/main/unattended/schedule/store/counters.ts'
import {
  closeScheduleStore,
  initScheduleStore,
  transaction,
} from '@larkspan/main/unattended/schedule/store/database.ts'
import { recordSkippedRun } from '@larkspan/main/unattended/schedule/store/runs.ts'
import { createTask } from '@larkspan/main/unattended/schedule/store/tasks.ts'
import { startApp } from '../support/App.ts'
import { type Figure, median, time } from '../support/figures.ts'
import { Home } from '../support/Home.ts'

const TASKS = 200
const RUNS_EACH = 50

export async function measure(): Promise<Figure[]> {
  const home = new Home()
  // The store is filled directly in this process, before the app exists. Both measurements read
  // the same rows, as the app is later started on this same home.
  initScheduleStore(home.dataFolder)
  transaction(() => fill(home.path))
  const tick = await measureTick()
  // The store is closed here before the app starts on the same data folder.
  closeScheduleStore()
  return [tick, await measurePage(home)]
}

function fill(workspacePath: string): void {
  for (let n = 0; n < TASKS; n++) {
    // The next run lies an hour ahead, so no task falls due while the ticks are timed. The cron
    // times are spread out: task 75 gets "15 3 * * *".
    const { id } = createTask({
      ...{ name: `Task ${n}`, prompt: 'Look.', model: 'any', workspacePath, maxCreditsPerRun: 1 },
      ...{
        cronExpr: `${n % 60} ${n % 24} * * *`,
        timezone: 'Europe/Berlin',
        nextRunAtMs: Date.now() + 3_600_000 + n,
      },
      scheduleKind: 'cron',
      execPath: 'local',
      createdBy: 'user',
    })
    // Each summary is 330 characters long, so that the stored runs carry some text.
    for (let run = 0; run < RUNS_EACH; run++) recordSkippedRun(id, run, 'expired', 'A summary. '.repeat(30))
  }
}

async function measureTick(): Promise<Figure> {
  const scheduler = new Scheduler({ mustWait: () => false, runTask: async () => {} })
  const [ticks, writes]: [number[], number[]] = [[], []]
  for (let round = 0; round < 100; round++) {
    ticks.push(await time(() => scheduler.tick()))
    // A write follows each tick, so both medians come from the same stretch of time and a slow
    // moment of the machine touches both.
    writes.push(await time(() => setMeta('bench', round)))
  }
  await scheduler.stop()
  return {
    what: 'a tick of the scheduler',
    value: median(ticks),
    floor: { what: 'one committed write', value: median(writes) },
    limit: 5,
  }
}

async function measurePage(home: Home): Promise<Figure> {
  const { page, stop } = await startApp({ home })
  try {
    await page.keyboard.press('ControlOrMeta+,')
    const section = (name: 'schedule' | 'general') =>
      page
        .getByRole('dialog')
        .getByText(tApp(`settings.section.${name}`), { exact: true })
        .first()
    const times: number[] = []
    for (let round = 0; round < 5; round++) {
      // Click and clock both run inside the page, which keeps Playwright's round trips out of the
      // figure.
      const opened = section('schedule').evaluate(async (entry: HTMLElement) => {
        const start = performance.now()
        entry.click()
        while (!document.querySelector('.task-card')) await new Promise(requestAnimationFrame)
        // A frame callback runs before its frame is painted. The timer lets the browser get on
        // with painting before the clock is read.
        await new Promise((painted) => setTimeout(painted))
        return performance.now() - start
      })
      times.push(await opened)
      await page.locator('.task-card [title*="·"]').first().waitFor()
      // Going back to another section has to take the cards away, or the next round would find an
      // old one and end at once.
      await section('general').click()
    }
    return { what: 'the schedules page opens', value: median(times), limit: 200 }
  } finally {
    await stop()
  }
}
