/** Source control beside bare git, in a repository of 5,000 files, and in a new one of many more. */

import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { tApp } from '@larkspan/core/i18n/appTexts.ts'
import { onAgentTurnEnd } from '@larkspan/main/git/checkpoints/onAgentTurnEnd.ts'
import { reposSettled } from '@larkspan/main/git/run/repoQueue.ts'
import { Folder } from '@larkspan/main/git/testing/Folder.ts'
import { setCurrentWorkspacePath } from '@larkspan/main/workspace/project/trust.ts'
import type { Page } from 'playwright-core'
import { type App, startApp } from '../support/App.ts'
import { type Figure, median, time } from '../support/figures.ts'
import { openProject } from '../support/userActions.ts'

const RUNS = 9
/** git's list of them is longer than what other commands may print. */
const NEW_FILES = 40_000

/**
 * The path depends on the number alone, so a second call with another text overwrites the same
 * files: files(500, 'changed') alters the first 500 of the 5,000. File 51 is part1/unit51.cpp.
 */
const files = (count: number, text: string) =>
  Object.fromEntries(
    Array.from({ length: count }, (_, n) => [`part${n % 50}/unit${n}.cpp`, `// ${text} ${n}`]),
  )

/**
 * The first two figures share a repository and depend on their order, while the third has a
 * project of its own. The app is stopped even when a figure fails.
 */
export async function measure(): Promise<Figure[]> {
  const app = await startApp()
  try {
    const project = new Folder(app.home.makeSketch('Large', files(5000, 'first'))).init().commit()
    const figures = [await checkpoint(app, project)]
    // The checkpoint rounds leave three files changed. Committing them first makes the panel start
    // from exactly 500 changes, the number it counts up from.
    figures.push(await panel(app, project.commit().write(files(500, 'changed'))))
    return [...figures, await stageAll(app, new Folder(app.home.makeSketch('New', files(NEW_FILES, 'new'))))]
  } finally {
    await app.stop()
  }
}

/**
 * Runs the program's checkpoint code in this process, not through the app's window. That is why
 * the environment and the workspace path are set here, from the app's home.
 */
async function checkpoint({ home }: App, project: Folder): Promise<Figure> {
  process.env.APPDATA = home.env.APPDATA
  setCurrentWorkspacePath(home.workspace)
  // The bare commands get a repository outside the project, so their index and refs stay apart
  // from the project's own.
  const gitDir = join(home.path, 'bare.git')
  project.git('init', '--bare', gitDir)
  // The identity is passed with each command because commit-tree refuses to work without one, and
  // the machine may have none configured.
  const git = (...args: string[]) =>
    project.git(`--git-dir=${gitDir}`, '--work-tree=.', '-c', 'user.name=A', '-c', 'user.email=a@b', ...args)

  const [ours, bare]: [number[], number[]] = [[], []]
  for (let run = 0; run < RUNS; run++) {
    // The text holds the run's number, so each round really changes these three files. With equal
    // content there would be nothing new to store.
    project.write(files(3, `turn ${run}`))
    const bareCheckpoint = () => {
      git('add', '-A')
      // The calls run from the inside out: the index becomes a tree, the tree a commit without a
      // parent, and the ref keeps that commit reachable.
      git('update-ref', `refs/checkpoints/${run}`, git('commit-tree', git('write-tree'), '-m', 'turn'))
    }
    const ourCheckpoint = () => {
      // The timing does not end with this call but when reposSettled resolves, so work that it
      // queues is counted.
      onAgentTurnEnd({ projectPath: project.root, sessionId: 's', userMessageId: 'm', changedFiles: 3 })
      return reposSettled()
    }
    bare.push(await time(bareCheckpoint))
    ours.push(await time(ourCheckpoint))
  }
  return {
    what: 'a checkpoint of 3 changes in 5,000 files',
    value: median(ours),
    floor: { what: 'the bare git commands', value: median(bare) },
    limit: 2 * median(bare),
  }
}

/** Each run adds a change that the watcher does not report, so that what is drawn must have been read anew. */
async function panel({ page }: App, project: Folder): Promise<Figure> {
  await openProject(page, project.root)
  const [ours, bare]: [number[], number[]] = [[], []]
  // Starts at 1 because the number is also the count of files added so far: run 1 waits for 501
  // changes and run 9 for 509.
  for (let run = 1; run <= RUNS; run++) {
    await page.waitForTimeout(1000)
    project.write({ [`${run}.tmp`]: '' })
    bare.push(await time(() => project.git('status', '--porcelain=v2', '-z', '--branch', '-uall')))
    ours.push(await openPanelUntil(page, `●${500 + run}`))
    // Leaves the panel again, so that the next run has to open it.
    await page.getByRole('tab', { name: tApp('sidebar.files'), exact: true }).click()
  }
  return {
    what: 'the panel shows 500 changes among 5,000 files',
    value: median(ours),
    floor: { what: 'git status', value: median(bare) },
    limit: 1.5 * median(bare) + 100,
  }
}

/**
 * Both ways stage the same files from an empty repository, bare git first. The second init is
 * needed because the whole repository was removed in between.
 */
async function stageAll({ page }: App, project: Folder): Promise<Figure> {
  project.init()
  const bare = await time(() => project.git('add', '-A'))
  // With the files' objects there, the second time would be quicker.
  rmSync(project.path('.git'), { recursive: true })
  project.init()
  await openProject(page, project.root)
  await page.getByRole('tab', { name: tApp('sidebar.git') }).click()
  const take = page.getByRole('button', { name: tApp('git.changes.stageAll') })
  // Reading and listing the new files ends before the timer starts, so that the figure holds the
  // staging alone.
  await take.waitFor()
  const giveBack = page.getByRole('button', { name: tApp('git.changes.unstageAll') })
  return {
    what: '40,000 new files are staged',
    value: await time(async () => {
      await take.click()
      // The button must be enabled as well as present before the staging counts as done.
      await giveBack.and(page.locator(':enabled')).waitFor()
    }),
    floor: { what: 'git add', value: bare },
    limit: 3 * bare,
  }
}

function openPanelUntil(page: Page, count: string): Promise<number> {
  // The clock runs inside the page, so the messages between this process and the browser are not
  // part of the time.
  return page.getByRole('tab', { name: tApp('sidebar.git') }).evaluate(async (tab: HTMLElement, count) => {
    const start = performance.now()
    tab.click()
    // Looks once per frame. Matching the end of the text lets the branch's name stand before the
    // count.
    while (!document.querySelector('.git-branch')?.textContent.endsWith(count))
      await new Promise(requestAnimationFrame)
    return performance.now() - start
  }, count)
}
