/** Walks at random through all that the user and other programs do to one file, and looks for every line they have written. */
import { expect, test, vi } from 'vitest'
import { fakeCore } from '../../base/testing/fakeBridge.ts'
import { editorStore, readAgain } from './editorStore.ts'
import { openPath } from './openPath.ts'
import { randomHands } from './testing/randomHands.ts'

vi.mock('../../base/bridge.ts', () => import('../../base/testing/fakeBridge.ts'))
vi.mock('../../base/kit/showToast.ts')
vi.stubGlobal('window', new EventTarget())

const FILE = '/work/p/a.ino'
const STEPS = 60

test('whoever writes, saves, undoes or redoes, no line is lost that nobody has taken out', async () => {
  for (let seed = 1; seed <= 200; seed++) await walk(seed)
})

async function walk(seed: number): Promise<void> {
  let disk = Array.from({ length: 20 }, (_, line) => `${line}\n`).join('')
  fakeCore.reset()
  fakeCore.answer('project:readFile', () => disk)
  editorStore.setState(editorStore.getInitialState())
  await openPath(FILE)

  const { saveCurrentFile, saveAllDirty } = editorStore.getState()
  const hands = randomHands(seed, { path: () => FILE, disk: () => disk })
  fakeCore.answer('project:save', ({ content, seen }) => {
    if (hands.roll(3) === 0) disk = hands.edited(disk, 'theirs')
    if (seen !== undefined && seen !== disk) return false
    disk = content
  })
  const moves: [name: string, move: () => unknown][] = [
    ['type', () => hands.noting(hands.type)],
    ['others write', () => (disk = hands.edited(disk, 'theirs'))],
    ['others indent', () => (disk = disk.replace(/^/gm, ' '))],
    ['read again', () => hands.noting(() => readAgain(FILE))],
    ['save', () => hands.noting(saveCurrentFile)],
    ['save unasked', () => hands.noting(saveAllDirty)],
    ['undo', hands.undo],
    ['redo', hands.redo],
    ['choose', () => hands.noting(hands.choose)],
  ]
  const log: string[] = []
  while (log.length < STEPS) {
    const [name, move] = moves[hands.roll(moves.length)]!
    log.push(name)
    await move()
    expect(hands.lostBut(), `seed ${seed}: ${log.join(', ')}`).toEqual([])
  }
}
