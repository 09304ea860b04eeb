/** Walks at random through turns and their undoing while the user writes in the same file, whose lines must all stay. */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { expect, test } from 'vitest'
import { FileChangeTracker } from './FileChangeTracker.ts'
import { safeReadFile } from './snapshots.ts'

const STEPS = 25

test('no undo, redo or rewind takes a line of the user along', async () => {
  for (let seed = 1; seed <= 30; seed++) await walk(seed)
})

async function walk(seed: number): Promise<void> {
  let random = seed
  const roll = (sides: number) => (random = (random * 48_271) % 2_147_483_647) % sides
  const path = join(tempFolder({ a: Array.from({ length: 12 }, (_, n) => `${n}\n`).join('') }), 'a')
  const tracker = new FileChangeTracker()
  const log: string[] = []
  const read = () => String(safeReadFile(path))
  const users = new Set<string>()
  /** With some new lines, each perhaps in the place of one that is not the user's. */
  const edited = (who: string) => {
    const lines = read().split('\n')
    for (let count = 0; count <= roll(3); count++) {
      const place = roll(lines.length)
      const isFree = place < lines.length - 1 && !users.has(lines[place]!)
      lines.splice(place, isFree ? roll(2) : 0, `${who} ${log.length}.${count}`)
      if (who === 'user') users.add(`${who} ${log.length}.${count}`)
    }
    return lines.join('\n')
  }
  const turns: string[] = []

  const moves: [name: string, move: () => unknown][] = [
    ['type', () => writeFileSync(path, edited('user'))],
    [
      'turn',
      () => {
        const userMessageId = `${log.length}`
        const batch = tracker.startTurn({ sessionId: 's', userMessageId })
        const after = edited('agent')
        tracker.track({ kind: 'file', path, before: read(), after })
        writeFileSync(path, after)
        tracker.endTurn(batch)
        turns.push(userMessageId)
      },
    ],
    ['undo', () => tracker.undoLastTurn('s')],
    ['redo', () => tracker.redoLastTurn('s')],
    ['rewind', () => tracker.rewindCode('s', turns[roll(turns.length)] ?? '')],
    ['restore', () => tracker.redoRewind('s')],
  ]
  while (log.length < STEPS) {
    const [name, move] = moves[roll(moves.length)]!
    log.push(name)
    await move()
    const lines = read().split('\n')
    const lost = [...users].filter((line) => !lines.includes(line))
    expect(lost, `seed ${seed}: ${log.join(', ')}`).toEqual([])
  }
}
