/** The undo of a turn that has changed thousands of files, in the whole program: how long it takes, and holds up others. */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { FileChangeTracker } from '@larkspan/engine/changes/FileChangeTracker.ts'
import { writeStoredFile } from '@larkspan/system/writeStoredFile.ts'
import { startApp } from '../support/App.ts'
import { type Figure, time } from '../support/figures.ts'
import { openProject } from '../support/userActions.ts'

const FILES = 2000
const SESSION = 'large'

export async function measure(): Promise<Figure[]> {
  const { page, home, stop } = await startApp()
  try {
    const files = Object.fromEntries(Array.from({ length: FILES }, (_, n) => [`part${n}.h`, '// after\n']))
    const folder = home.makeSketch('Large', { 'Large.ino': '', ...files })
    const paths = Object.keys(files).map((name) => join(folder, name))
    const tracker = new FileChangeTracker()
    tracker.setTurnsDir(join(home.dataFolder, 'chat-sessions', 'turns'))
    tracker.startTurn({ sessionId: SESSION })
    for (const path of paths)
      tracker.track({ kind: 'file', path, before: '// before\n', after: '// after\n' })
    tracker.endTurn()
    await openProject(page, folder)
    await page.evaluate((id) => roreruzOZI.ai.loadSession(id), SESSION)

    const copies = paths.map((_, n) => join(home.path, `copy${n}.h`))
    const writing = await time(() => copies.map((path) => writeStoredFile(path, '// before\n')))
    const undo = await page.evaluate(async (id) => {
      const start = performance.now()
      const undoing = roreruzOZI.ai.undoLastTurn(id)
      let longest = 0
      let isOver = false
      void undoing.then(() => (isOver = true))
      while (!isOver) {
        const asked = performance.now()
        await roreruzOZI.windowControls.getState()
        longest = Math.max(longest, performance.now() - asked)
      }
      await roreruzOZI.windowControls.getState()
      return { tookMs: performance.now() - start, longest, restored: (await undoing).reverted.length }
    }, SESSION)
    if (undo.restored !== FILES || readFileSync(paths.at(-1)!, 'utf8') !== '// before\n')
      throw new Error(`Only ${undo.restored} files came back`)
    const floor = { what: 'writing them', value: writing }
    return [
      {
        what: 'the undo of a turn that has changed 2,000 files',
        value: undo.tookMs,
        floor,
        limit: 3 * writing,
      },
      { what: 'the longest request meanwhile', value: undo.longest, floor, limit: 500 },
    ]
  } finally {
    await stop()
  }
}
