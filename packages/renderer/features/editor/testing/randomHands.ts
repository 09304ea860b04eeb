/**
 * For tests: the user and others who write at random in one file, and the lines that must still be found somewhere
 * because nobody has taken them out.
 */
import { editorStore, findTab } from '../editorStore.ts'

export interface SharedFile {
  path(): string
  disk(): string
}

export function randomHands(seed: number, { path, disk }: SharedFile) {
  let random = seed
  const roll = (sides: number) => (random = (random * 48_271) % 2_147_483_647) % sides
  let count = 0
  const written = new Set<string>()
  const undoable: string[] = []
  const redoable: string[] = []

  const tab = () => findTab(path())!.content
  const isAsked = () => path() in editorStore.getState().staleFiles
  const takeOut = (lines: Iterable<string>) => {
    for (const line of lines) written.delete(line)
  }
  /** With a new line, perhaps in the place of another. */
  const edited = (text: string, who: 'mine' | 'theirs') => {
    const lines = text.split('\n')
    const place = roll(lines.length)
    const line = `${who} ${++count}`
    const [replaced = ''] = lines.splice(place, place < lines.length - 1 ? roll(2) : 0, line)
    written.add(line).delete(replaced.trim())
    return lines.join('\n')
  }
  /** What the user has undone is gone with its redo, but not others' lines that still wait on the disk for an answer. */
  const forgetRedo = () => {
    const isWaiting = (line: string) => line.startsWith('theirs') && isAsked() && linesOf(disk()).has(line)
    takeOut(missingIn(linesOf(...redoable.splice(0)), linesOf(tab())).filter((line) => !isWaiting(line)))
  }
  const follow = (from: string[], to: string[]) => {
    const text = from.pop()
    if (text === undefined) return
    to.push(tab())
    editorStore.getState().updateFileContent(path(), text, { isFromHistory: true })
  }

  return {
    roll,
    edited,
    /** Whatever changes the tab is a step that the user can undo. */
    async noting(move: () => unknown): Promise<void> {
      const before = tab()
      await move()
      if (tab() === before) return
      undoable.push(before)
      forgetRedo()
    },
    type: () => editorStore.getState().updateFileContent(path(), edited(tab(), 'mine')),
    undo: () => follow(undoable, redoable),
    redo: () => follow(redoable, undoable),
    /** Answers the question which version holds, if it is open. */
    choose() {
      if (!isAsked()) return
      const { staleFiles, keepMyEdits, reloadFromDisk } = editorStore.getState()
      const isMine = roll(2) === 0
      const texts = [tab(), staleFiles[path()] ?? '']
      const [chosen, other] = isMine ? texts : texts.toReversed()
      takeOut(missingIn(linesOf(other!), linesOf(chosen!)))
      if (isMine) keepMyEdits(path())
      else reloadFromDisk(path())
    },
    /** The lines that are neither in the tab, nor on the disk, nor in redo, nor in these texts. */
    lostBut: (...texts: string[]) => missingIn(written, linesOf(tab(), disk(), ...redoable, ...texts)),
  }
}

const linesOf = (...texts: string[]) =>
  new Set(texts.flatMap((text) => text.split('\n').map((line) => line.trim())))

const missingIn = (lines: Set<string>, others: Set<string>) => [...lines].filter((line) => !others.has(line))
