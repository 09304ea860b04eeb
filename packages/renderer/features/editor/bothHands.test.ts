/** Walks at random through all that the user and other programs do to one file, and looks for every line they have written. */
import { expect, test, vi } from 'vitest'
import { fakeCore } from '../../base/testing/fakeBridge.ts'
import { editorStore, findTab, readAgain } from './editorStore.ts'
import { openPath } from './openPath.ts'

vi.mock('../../base/bridge.ts', () => import('../../base/testing/fakeBridge.ts'))
vi.mock('../../base/kit/showToast.ts')
vi.stubGlobal('window', new EventTarget())

const FILE = '/work/p/a.ino'
const STEPS = 60

test('whoever writes, saves, undoes or redoes, no line is lost that nobody has taken out', async () => {
  for (let seed = 1; seed <= 200; seed++) await walk(seed)
})

async function walk(seed: number): Promise<void> {
  let random = seed
  const roll = (sides: number) => (random = (random * 48_271) % 2_147_483_647) % sides
  const log: string[] = []
  const undoable: string[] = []
  const redoable: string[] = []
  /** What must be found somewhere. */
  const written = new Set<string>()
  let disk = Array.from({ length: 20 }, (_, line) => `${line}\n`).join('')

  fakeCore.reset()
  fakeCore.answer('project:readFile', () => disk)
  fakeCore.answer('project:save', ({ content }) => void (disk = content))
  editorStore.setState(editorStore.getInitialState())
  await openPath(FILE)

  const { updateFileContent, saveCurrentFile, saveAllDirty, keepMyEdits, reloadFromDisk } =
    editorStore.getState()
  const tab = () => findTab(FILE)!.content
  const linesOf = (...texts: string[]) =>
    new Set(texts.flatMap((text) => text.split('\n').map((line) => line.trim())))
  const missingIn = (lines: Set<string>, others: Set<string>) =>
    [...lines].filter((line) => !others.has(line))
  const takeOut = (lines: Iterable<string>) => {
    for (const line of lines) written.delete(line)
  }
  /** With a new line, perhaps in the place of another. */
  const edited = (text: string, who: string) => {
    const lines = text.split('\n')
    const place = roll(lines.length)
    const [replaced = ''] = lines.splice(
      place,
      place < lines.length - 1 ? roll(2) : 0,
      `${who} ${log.length}`,
    )
    written.add(`${who} ${log.length}`).delete(replaced.trim())
    return lines.join('\n')
  }
  const follow = (from: string[], to: string[]) => {
    const text = from.pop()
    if (text === undefined) return
    to.push(tab())
    updateFileContent(FILE, text, { isFromHistory: true })
  }
  const isAsked = () => FILE in editorStore.getState().staleFiles

  const moves: [name: string, move: () => unknown][] = [
    ['type', () => updateFileContent(FILE, edited(tab(), 'mine'))],
    ['others write', () => (disk = edited(disk, 'theirs'))],
    ['others indent', () => (disk = disk.replace(/^/gm, ' '))],
    ['read again', () => readAgain(FILE)],
    ['save', saveCurrentFile],
    ['save unasked', saveAllDirty],
    ['undo', () => follow(undoable, redoable)],
    ['redo', () => follow(redoable, undoable)],
    [
      'choose',
      () => {
        if (!isAsked()) return
        const isMine = roll(2) === 0
        const [chosen, other] = isMine ? [tab(), disk] : [disk, tab()]
        takeOut(missingIn(linesOf(other), linesOf(chosen)))
        if (isMine) keepMyEdits(FILE)
        else reloadFromDisk(FILE)
      },
    ],
  ]
  while (log.length < STEPS) {
    const [name, move] = moves[roll(moves.length)]!
    log.push(name)
    const before = tab()
    await move()
    if (tab() !== before && !name.endsWith('do')) {
      undoable.push(before)
      // What the user has undone is gone with its redo, but not others' lines that still wait on the disk for an answer.
      const isWaiting = (line: string) => line.startsWith('theirs') && isAsked() && linesOf(disk).has(line)
      const undone = missingIn(linesOf(...redoable.splice(0)), linesOf(tab()))
      takeOut(undone.filter((line) => !isWaiting(line)))
    }
    const lost = missingIn(written, linesOf(tab(), disk, ...redoable))
    expect(lost, `seed ${seed}: ${log.join(', ')}`).toEqual([])
  }
}
