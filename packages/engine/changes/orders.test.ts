/** Walks at random through all that takes turns back and brings them again, as the chat does it. */
import { rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { expect, test } from 'vitest'
import { FileChangeTracker } from './FileChangeTracker.ts'
import { type Snapshot, safeReadFile } from './snapshots.ts'

/** A turn whose message is in the chat. */
interface Step {
  id: string
  before: Snapshot[]
  /** Something that it did is on the disk. */
  stands: boolean
}

const FILES = ['a', 'b', 'c']

test('in whatever order they come, each undo leads back to before its turn, and each redo to after it', async () => {
  for (let seed = 1; seed <= 25; seed++) await walk(seed)
})

async function walk(seed: number): Promise<void> {
  const folder = tempFolder({ a: '0', b: '0' })
  const tracker = new FileChangeTracker()
  const disk = () => FILES.map((name) => safeReadFile(join(folder, name)))
  const write = (name: string, content: Snapshot) =>
    content === null
      ? rmSync(join(folder, name), { force: true })
      : writeFileSync(join(folder, name), content)
  let random = seed
  const roll = (sides: number) => (random = (random * 48_271) % 2_147_483_647) % sides

  const log: string[] = []
  const expectDisk = (wanted: Snapshot[]) => expect(disk(), `seed ${seed}: ${log.join(', ')}`).toEqual(wanted)
  const steps: Step[] = []
  let undone: { step: Step; after: Snapshot[] }[] = []

  const moves = {
    send(replaced: Step[] = []) {
      const id = `${log.length}`
      const { before } = replaced.find(({ stands }) => stands) ?? { before: disk() }
      tracker.replaceTurns(
        's',
        replaced.map((each) => each.id),
        id,
      )
      const batch = tracker.startTurn({ sessionId: 's', userMessageId: id })
      for (const name of FILES.filter(() => roll(3) === 0)) {
        const path = join(folder, name)
        tracker.track({ kind: 'file', path, before: safeReadFile(path), after: id })
        write(name, id)
      }
      tracker.endTurn(batch)
      steps.push({ id, before, stands: `${disk()}` !== `${before}` })
      undone = []
    },
    resend() {
      moves.send(steps.splice(roll(steps.length)))
    },
    leaveFiles() {
      steps.pop()
    },
    async undo() {
      const [step, after] = [steps.pop()!, disk()]
      await tracker.undoLastTurn('s', { userMessageIds: [step.id] })
      expectDisk(step.stands ? step.before : after)
      undone.push({ step, after })
    },
    async redo() {
      const { step, after } = undone.pop()!
      await tracker.redoLastTurn('s', { userMessageIds: [step.id] })
      expectDisk(after)
      steps.push(step)
    },
    async rewindAndRestore() {
      const first = steps.slice(roll(steps.length)).find(({ stands }) => stands)
      const now = disk()
      if (!first) return
      await tracker.rewindCode('s', first.id)
      expectDisk(first.before)
      await tracker.redoRewind('s')
      expectDisk(now)
    },
    reject() {
      const step = steps.at(-1)!
      if (tracker.getLastTurnChanges('s')?.userMessageId !== step.id) return
      for (const [index, content] of step.before.entries()) {
        write(FILES[index]!, content)
        tracker.updateLastTurnChangeAfter('s', join(folder, FILES[index]!), content)
      }
      step.stands = false
      undone = []
    },
  }

  while (log.length < 15) {
    const names = Object.keys(moves) as (keyof typeof moves)[]
    const move = undone.length > 0 && roll(2) === 0 ? 'redo' : names[roll(names.length)]!
    if (move === 'redo' ? undone.length === 0 : move !== 'send' && steps.length === 0) continue
    log.push(move)
    await moves[move]()
  }
}
