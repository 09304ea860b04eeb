import {
  appendFileSync,
  cpSync,
  existsSync,
  mkdirSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { setImmediate } from 'node:timers/promises'
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { tMain } from '@larkspan/core/i18n/mainTexts.ts'
import { jsonOf } from '@larkspan/system/lookAround.ts'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { mergeFileChanges } from './FileChange.ts'
import { FileChangeTracker } from './FileChangeTracker.ts'
import { type Snapshot, safeReadFile } from './snapshots.ts'

const PICTURE = Buffer.from('89504e470000ff', 'hex')

function setUp(files: Record<string, string | Uint8Array> = {}) {
  const folder = tempFolder(files)
  const at = (name: string) => join(folder, name)
  const start = (...sessions: string[]) => {
    const started = new FileChangeTracker()
    started.setTurnsDir(at('turns'))
    for (const id of sessions) started.loadSessionTurns(id, jsonOf(at(`turns/${id}.json`)))
    return started
  }
  const tracker = start()
  const change = (name: string, after: Snapshot) => {
    tracker.track({ kind: 'file', path: at(name), before: safeReadFile(at(name)), after })
    if (after === null) rmSync(at(name))
    else writeFileSync(at(name), after)
  }
  const turn = (userMessageId: string, changes: Record<string, Snapshot> = {}, sessionId = 's') => {
    const batch = tracker.startTurn({ sessionId, userMessageId })
    for (const [name, after] of Object.entries(changes)) change(name, after)
    tracker.endTurn(batch)
  }
  const turnsOf = (id = 's') => tracker.getSessionBatches(id).map(({ userMessageId }) => userMessageId)
  return { tracker, at, start, change, turn, turnsOf, read: (name: string) => safeReadFile(at(name)) }
}

/** Time passes only when the answer is called. */
function stopClock() {
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  return () => vi.advanceTimersByTime(10)
}

test('a turn is undone and redone byte for byte, with a restart before each', async () => {
  const { start, turn, read, at } = setUp({ a: '\uFEFFa\r\n', picture: PICTURE })
  const all = () => ['a', 'picture', 'new'].map(read)
  turn('1', { a: 'b', picture: null, new: '' })

  expect((await start('s').undoLastTurn('s')).skipped).toEqual([])
  expect(all()).toEqual(['\uFEFFa\r\n', PICTURE, null])
  const restarted = start('s')
  await restarted.redoLastTurn('s')
  expect(all()).toEqual(['b', null, ''])
  restarted.truncateBatches('s', '1')
  expect(existsSync(at('turns/s.json'))).toBe(false)
})

test('a turn that never ended is rewound after a restart, and one that is loaded while it runs counts once', async () => {
  const { tracker, start, change, read, at, turnsOf } = setUp({ a: 'old' })
  tracker.startTurn({ sessionId: 's', userMessageId: '1' })
  change('a', 'new')
  tracker.loadSessionTurns('s', jsonOf(at('turns/s.json')))
  await start('s').rewindCode('s', '1')
  expect(read('a')).toBe('old')
  tracker.endTurn()
  expect(turnsOf()).toEqual(['1'])
})

test.each(['undo', 'redo'])(
  'a crash in the middle of an %s leaves a turn that is undone whole, and redone',
  async (step) => {
    const { tracker, start, turn, read, at } = setUp({ 'work/a': 'a', 'work/b': 'b', 'work/lib/x': 'long' })
    const all = () => ['a', 'b', 'new', 'lib/x'].map((name) => read(`work/${name}`))
    const lib = { kind: 'folder' as const, path: at('work/lib'), before: { x: 'long', y: 'y' }, after: null }
    tracker.startTurn({ sessionId: 's', userMessageId: '1' })
    tracker.track(lib)
    rmSync(lib.path, { recursive: true })
    tracker.endTurn()
    turn('1', { 'work/new': 'new', 'work/a': 'A', 'work/b': 'B' })
    turn('1', { 'work/b': 'BB' })
    const ids = { userMessageIds: ['1'] }
    if (step === 'redo') await tracker.undoLastTurn('s', ids)

    // Each file takes so long that others get their turn after it.
    let time = 0
    const clock = vi.spyOn(performance, 'now').mockImplementation(() => (time += 10))
    onTestFinished(() => clock.mockRestore())
    const moved = step === 'undo' ? tracker.undoLastTurn('s', ids) : tracker.redoLastTurn('s', ids)
    while (read('work/a') !== (step === 'undo' ? 'a' : 'A')) await setImmediate()
    for (const name of ['work', 'turns']) cpSync(at(name), at(`${name}-then`), { recursive: true })
    await moved
    for (const name of ['work', 'turns']) {
      rmSync(at(name), { recursive: true, force: true })
      renameSync(at(`${name}-then`), at(name))
    }
    mkdirSync(lib.path, { recursive: true })
    writeFileSync(join(lib.path, 'x'), 'lo')

    const restarted = start('s')
    expect((await restarted.undoLastTurn('s', ids)).skipped).toEqual([])
    expect(all()).toEqual(['a', 'b', null, 'long'])
    expect((await restarted.redoLastTurn('s', ids)).skipped).toEqual([])
    expect(all()).toEqual(['A', 'BB', 'new', null])
  },
)

test.each([
  ['UTF-8', '中\n'],
  ['GBK', Buffer.from('d6d00a', 'hex')],
])("beside the user's own edits only the agent's hunks go, and come back, in %s", async (_encoding, top) => {
  const text = (first: string, second: string, indent = '') => {
    const rest = `${first}\n${indent}1\n2\n3\n4\n${second}\n`
    return typeof top === 'string' ? top + rest : Buffer.concat([top, Buffer.from(rest)])
  }
  const { tracker, turn, read, at } = setUp({ a: text('a', 'b') })
  turn('1', { a: text('A', 'B') })
  writeFileSync(at('a'), text('A', 'mine', '  '))

  expect((await tracker.undoLastTurn('s')).reverted).toMatchObject([{ partial: true, skippedHunks: 1 }])
  expect(read('a')).toEqual(text('a', 'mine', '  '))
  // What the undo has left in place is not missing now.
  expect((await tracker.redoLastTurn('s')).reverted).toEqual([{ path: at('a'), linesChanged: 0 }])
  expect(read('a')).toEqual(text('A', 'mine', '  '))

  await tracker.undoLastTurn('s')
  writeFileSync(at('a'), text('mine', 'mine'))
  expect((await tracker.redoLastTurn('s')).skipped).toHaveLength(1)
})

test.each([
  ['a changed line', { a: 'agent' }, 'a', 'undo.notLocated'],
  ['a created file', { b: 'agent' }, 'b', 'undo.notText'],
  ['a file in the place of a deleted one', { a: null }, 'a', 'undo.inTheWay'],
] as const)('what the user has written stays: %s', async (_what, changes, name, reason) => {
  const { tracker, turn, read, at } = setUp({ a: 'old' })
  tracker.language = () => 'en'
  turn('1', changes)
  writeFileSync(at(name), 'mine')
  expect((await tracker.undoLastTurn('s')).skipped).toEqual([{ path: at(name), reason: tMain(reason, 'en') }])
  expect(read(name)).toBe('mine')
})

test('a rebuilt folder is deleted again only while it holds nothing of the user', async () => {
  const { tracker, at, read } = setUp()
  tracker.startTurn({ sessionId: 's' })
  tracker.track({ kind: 'folder', path: at('f'), before: { 'deep/picture': PICTURE }, after: null })
  await tracker.undoLastTurn('s')
  expect(read('f/deep/picture')).toEqual(PICTURE)

  writeFileSync(at('f/mine'), '')
  expect((await tracker.redoLastTurn('s')).skipped).toHaveLength(1)
  rmSync(at('f/mine'))
  await tracker.undoLastTurn('s')
  await tracker.redoLastTurn('s')
  expect(existsSync(at('f'))).toBe(false)
})

test('a folder that was deleted and written in again is rebuilt', async () => {
  const { tracker, at, change, read } = setUp({ 'f/a': 'old', 'f/b': 'old' })
  tracker.startTurn({ sessionId: 's' })
  rmSync(at('f'), { recursive: true })
  tracker.track({ kind: 'folder', path: at('f'), before: { a: 'old', b: 'old' }, after: null })
  mkdirSync(at('f'))
  change('f/a', 'new')
  expect((await tracker.undoLastTurn('s')).skipped).toEqual([])
  expect([read('f/a'), read('f/b')]).toEqual(['old', 'old'])
  await tracker.redoLastTurn('s')
  expect([read('f/a'), read('f/b')]).toEqual(['new', null])
})

test('a program that comes back is older than its sources, so that the next build makes it anew', async () => {
  const program = Buffer.from('\x7fELF\0')
  const { tracker, at, change } = setUp({ 'main.c': '', app: program, 'build/app': program })
  tracker.startTurn({ sessionId: 's' })
  change('app', null)
  rmSync(at('build'), { recursive: true })
  tracker.track({ kind: 'folder', path: at('build'), before: { app: program }, after: null })
  await tracker.undoLastTurn('s')
  const changedAt = (name: string) => statSync(at(name)).mtimeMs
  expect(Math.max(changedAt('app'), changedAt('build/app'))).toBeLessThan(changedAt('main.c'))
})

test('a failed write is reported, and the other files still follow', async () => {
  const { tracker, at, turn, read } = setUp({ a: 'old', 'f/b': 'old' })
  turn('1', { a: 'new', 'f/b': null })
  rmSync(at('f'), { recursive: true })
  writeFileSync(at('f'), '')
  expect((await tracker.undoLastTurn('s')).skipped).toMatchObject([{ path: at('f/b') }])
  expect(read('a')).toBe('old')
})

test('undoing a question leaves the edit before it, and other sessions are never touched', async () => {
  const { tracker, turn, read } = setUp()
  turn('1', { a: 'a' })
  turn('2', { b: 'b' }, 'other')
  turn('3')
  expect((await tracker.undoLastTurn('s', { userMessageIds: ['3'] })).reason).toBe('no-batch')
  await tracker.undoLastTurn('s', { userMessageIds: ['1'] })
  expect([read('a'), read('b')]).toEqual([null, 'b'])
  expect((await tracker.redoLastTurn('other')).reason).toBe('no-batch')
})

test('a turn that ends late or was undone meanwhile neither records nor closes the next', async () => {
  const { tracker, change, turnsOf, at } = setUp()
  const undone = tracker.startTurn({ sessionId: 's', userMessageId: 'undone' })
  change('a', 'a')
  await tracker.undoLastTurn('s')
  const late = tracker.startTurn({ sessionId: 's', userMessageId: 'late' })
  const recordLate = tracker.recorder()
  const next = tracker.startTurn({ sessionId: 's', userMessageId: 'next' })
  recordLate({ kind: 'file', path: at('b'), before: null, after: '' })
  tracker.endTurn(undone)
  tracker.endTurn(late)
  change('c', 'c')
  tracker.endTurn(next)
  expect(turnsOf()).toEqual(['late', 'next'])
  expect(next.changes).toHaveLength(1)
})

test('a rewind is restored only for its own session, and not after a new turn of any', async () => {
  const { tracker, turn, read, start } = setUp({ a: '0' })
  for (const id of '123') turn(id, { a: id })
  expect((await tracker.rewindCode('s', '2')).droppedTurns).toBe(2)
  expect((await tracker.redoRewind('other')).reason).toBe('no-range')
  expect(read('a')).toBe('1')
  await tracker.redoRewind('s')
  expect(read('a')).toBe('3')

  await tracker.rewindCode('s', '1')
  turn('4', {}, 'other')
  expect((await start('s').redoRewind('s')).reason).toBe('no-range')
})

test('a turn in the place of others leads back to before them, with a restart in between', async () => {
  const { tracker, at, start, change, turn, read, turnsOf } = setUp({ a: 'original' })
  tracker.startTurn({ sessionId: 's', userMessageId: 'failed' })
  change('a', 'first try')
  change('made', '')
  // The first of these never began.
  tracker.replaceTurns('s', ['failed'], 'signed out')
  tracker.replaceTurns('s', ['signed out'], 'retry')
  const second = tracker.startTurn({ sessionId: 's', userMessageId: 'retry' })
  await start('s').rewindCode('s', 'retry')
  expect([read('a'), read('made')]).toEqual(['original', null])

  writeFileSync(at('a'), 'first try')
  writeFileSync(at('made'), '')
  change('a', 'second try')
  tracker.endTurn(second)
  turn('next', { a: 'third' })
  expect(turnsOf()).toEqual(['retry', 'next'])
  await tracker.undoLastTurn('s', { userMessageIds: ['next'] })
  await tracker.undoLastTurn('s', { userMessageIds: ['retry'] })
  expect([read('a'), read('made')]).toEqual(['original', null])
})

test('files that stayed when their messages left go with the turn below them, and return with it', async () => {
  const { tracker, turn, read } = setUp({ a: '0' })
  for (const id of '123') turn(id, { a: id })
  await tracker.undoLastTurn('s', { applyFiles: false, userMessageIds: ['3'] })
  await tracker.undoLastTurn('s', { userMessageIds: ['2'] })
  expect(read('a')).toBe('1')
  await tracker.redoLastTurn('s', { userMessageIds: ['2'] })
  expect(read('a')).toBe('3')

  await tracker.undoLastTurn('s', { applyFiles: false, userMessageIds: ['3'] })
  turn('4', { a: '4' })
  expect(await tracker.rewindCode('s', '2')).toMatchObject({ droppedTurns: 3, skipped: [] })
  expect(read('a')).toBe('1')
})

test('what a restored checkpoint has taken back is not undone again, until another brings it back', async () => {
  const { tracker, at, turn, turnsOf, read, start } = setUp({ a: '0', ignored: '0' })
  const passTime = stopClock()
  /** As git does it: only a file that differs is written. */
  const restore = async (content: string, time: number, by = tracker) => {
    writeFileSync(at('a'), content)
    await by.followRestore([at('a')], time)
    passTime()
  }
  turn('1', { a: '1' })
  passTime()
  const afterFirst = Date.now()
  passTime()
  turn('2', { a: '2', ignored: '2' })
  turn('3', { a: '3' })
  passTime()
  const beforeRestore = Date.now()
  passTime()
  await restore('1', afterFirst)
  expect(turnsOf()).toEqual(['1', '2'])
  turn('4', { a: '4' })

  const restarted = start('s')
  await restore('3', beforeRestore, restarted)
  expect((await restarted.rewindCode('s', '1')).skipped).toEqual([])
  expect([read('a'), read('ignored')]).toEqual(['0', '0'])
})

test('turns that are stored without times are brought back, and follow a restored checkpoint', async () => {
  const { at, start, read } = setUp({ a: '1' })
  const turn = (userMessageId: string, before: string, after: string) => {
    const changes = [{ kind: 'file', path: at('a'), before, after, reviewAfter: after }]
    return { sessionId: 's', userMessageId, changes }
  }
  const [early, late, last] = ['m_mb2x3k00_1', 'm_mb2x3k09_2', 'm_mb2x3k0a_3']
  const turns = {
    batches: [turn(early, '0', '1')],
    redoRange: [turn(last, '2', '3')],
    redo: [turn(late, '1', '2')],
  }
  mkdirSync(at('turns'))
  writeFileSync(at('turns/s.json'), JSON.stringify(turns))
  const tracker = start('s')
  await tracker.redoLastTurn('s')
  expect(read('a')).toBe('2')
  await tracker.redoRewind('s')
  expect(read('a')).toBe('3')

  writeFileSync(at('a'), '1')
  await tracker.followRestore([at('a')], Number.parseInt('mb2x3k05', 36))
  expect((await tracker.rewindCode('s', early)).skipped).toEqual([])
  expect(read('a')).toBe('0')
})

test('what only a checkpoint can bring back outlives a restart, and a power cut while it was saved', async () => {
  const { tracker, at, turn, start } = setUp({ a: '0' })
  const passTime = stopClock()
  const times: number[] = []
  for (const id of ['1', '2', '3']) {
    if (id === '3') appendFileSync(at('turns/gone/s.json'), '\n{"gone":[')
    turn(id, { a: id })
    passTime()
    times.push(Date.now())
    passTime()
    await tracker.undoLastTurn('s')
  }
  turn('4')
  const turnsAt: string[][] = []
  for (const [index, time] of times.entries()) {
    const restarted = start('s')
    writeFileSync(at('a'), `${index + 1}`)
    await restarted.followRestore([at('a')], time)
    turnsAt.push(restarted.getSessionBatches('s').map(({ userMessageId }) => userMessageId))
  }
  expect(turnsAt).toEqual([['1'], ['2'], ['3']])
})

test('what a first try has done stays on record when the chat is loaded during the second', async () => {
  const passTime = stopClock()
  const { tracker, at, turn, change, read } = setUp({ a: '0' })
  turn('1', { a: '1' })
  passTime()
  tracker.replaceTurns('s', ['1'], '2')
  tracker.startTurn({ sessionId: 's', userMessageId: '2' })
  change('b', '2')
  tracker.loadSessionTurns('s', jsonOf(at('turns/s.json')))
  await tracker.undoLastTurn('s', { userMessageIds: ['2'] })
  expect([read('a'), read('b')]).toEqual(['0', null])
})

test('a checkpoint from while a turn was undone finds it so, also after a second try', async () => {
  const passTime = stopClock()
  const { tracker, at, turn } = setUp({ a: '0' })
  turn('1', { a: '1' })
  await tracker.undoLastTurn('s')
  const whileUndone = Date.now()
  passTime()
  await tracker.redoLastTurn('s')
  tracker.replaceTurns('s', ['1'], '2')
  turn('2')
  writeFileSync(at('a'), '0')
  await tracker.followRestore([at('a')], whileUndone)
  expect((await tracker.rewindCode('s', '2')).reason).toBe('no-target')
})

test('a restore is followed too where it need not write, since later turns have done and undone the same', async () => {
  const passTime = stopClock()
  const { tracker, turn, turnsOf, at } = setUp({ a: '0' })
  turn('1', { a: null })
  passTime()
  const afterFirst = Date.now()
  passTime()
  turn('2', { b: '2' })
  tracker.startTurn({ sessionId: 's', userMessageId: '3' })
  tracker.track({ kind: 'folder', path: at(''), before: { b: '2' }, after: null })
  rmSync(at('b'))
  tracker.endTurn()
  await tracker.followRestore([], afterFirst)
  expect(turnsOf()).toEqual(['1'])

  writeFileSync(at('a'), '0')
  await tracker.followRestore([at('a')], 0)
  turn('4', { a: null })
  await tracker.followRestore([], afterFirst)
  expect(turnsOf()).toEqual(['1'])
})

test('a rejection is taken back by a checkpoint from before it, and returns with one from after it', async () => {
  const { tracker, at, turn, read, start } = setUp({ b: '0' })
  const passTime = stopClock()
  passTime()
  turn('1', { a: '1', b: '1' })
  passTime()
  const beforeRejection = Date.now()
  passTime()
  rmSync(at('a'))
  tracker.updateLastTurnChangeAfter('s', at('a'), null)
  tracker.markReviewed(tracker.getLastTurnChanges('s')!)
  passTime()
  const afterRejection = Date.now()
  passTime()
  const reviewed = () =>
    mergeFileChanges(tracker.getLastTurnChanges('s')?.changes).map(({ path, after }) => [path, after])

  writeFileSync(at('a'), '1')
  await tracker.followRestore([at('a')], beforeRejection)
  expect(reviewed().sort()).toEqual([
    [at('a'), '1'],
    [at('b'), '1'],
  ])
  expect(tracker.getLastTurnChanges('s')?.isReviewed).toBe(false)
  await start('s').rewindCode('s', '1')
  expect([read('a'), read('b')]).toEqual([null, '0'])

  passTime()
  await tracker.followRestore([at('a')], afterRejection)
  expect(reviewed().sort()).toEqual([
    [at('a'), null],
    [at('b'), '1'],
  ])
  expect(tracker.getLastTurnChanges('s')?.isReviewed).toBe(true)
})

test('what the user has discarded is no part of its turn, and returns with a checkpoint from before that', async () => {
  const passTime = stopClock()
  const { tracker, at, turn, turnsOf } = setUp({ a: '0' })
  for (const id of '123') {
    passTime()
    turn(id, { a: id })
  }
  passTime()
  const beforeDiscard = Date.now()
  passTime()
  writeFileSync(at('a'), '1')
  await tracker.followDiscard([at('a')])
  expect(turnsOf()).toEqual(['1'])
  // Without bringing back what the user had rejected.
  tracker.updateLastTurnChangeAfter('s', at('a'), 'part of 1')
  writeFileSync(at('a'), '0')
  await tracker.followDiscard([at('a')])
  expect(turnsOf()).toEqual([])
  passTime()
  await tracker.followRestore([at('a')], beforeDiscard)
  expect(turnsOf()).toEqual(['1', '2', '3'])
})

test("a turn's changes also go when git has discarded the user's own with them", async () => {
  const text = (first: string, second: string, own: string) =>
    `${first}\n1\n2\n3\n4\n${second}\n5\n6\n7\n8\n${own}\n`
  const { tracker, at, turn, turnsOf } = setUp({ a: text('a', 'b', '') })
  turn('1', { a: text('A', 'b', '') })
  writeFileSync(at('a'), text('A', 'b', 'mine'))
  turn('2', { a: text('A', 'B', 'mine') })
  writeFileSync(at('a'), text('A', 'b', 'committed'))
  await tracker.followDiscard([at('a')])
  expect(turnsOf()).toEqual(['1'])
})

test('what is discarded while the turn still runs is no part of it either', async () => {
  const { tracker, at, change, turnsOf } = setUp({ a: '0' })
  tracker.startTurn({ sessionId: 's', userMessageId: '1' })
  change('a', '1')
  writeFileSync(at('a'), '0')
  await tracker.followDiscard([at('a')])
  tracker.endTurn()
  expect(turnsOf()).toEqual([])
})

test("a file whose every change was rejected is the user's, and an undo says nothing of it", async () => {
  const { tracker, change, at, read } = setUp({ a: '0' })
  tracker.startTurn({ sessionId: 's' })
  change('a', '1')
  change('a', '2')
  change('made', '1')
  tracker.endTurn()
  tracker.updateLastTurnChangeAfter('s', at('a'), '0')
  tracker.updateLastTurnChangeAfter('s', at('made'), null)
  for (const name of ['a', 'made']) writeFileSync(at(name), 'mine')
  expect(await tracker.undoLastTurn('s')).toMatchObject({ reverted: [], skipped: [] })
  expect([read('a'), read('made')]).toEqual(['mine', 'mine'])
})

test('later files stay when a turn is replaced or undone of which nothing was left', async () => {
  const { tracker, turn, change, at, read, turnsOf } = setUp({ a: '0' })
  turn('1', { a: '1' })
  change('a', '0')
  tracker.updateLastTurnChangeAfter('s', at('a'), '0')
  turn('2', { b: '2' })
  expect(turnsOf()).toEqual(['2'])
  expect((await tracker.undoLastTurn('s', { userMessageIds: ['1'] })).reason).toBe('no-batch')
  tracker.replaceTurns('s', ['1'], '3')
  expect((await tracker.undoLastTurn('s', { userMessageIds: ['3'] })).reason).toBe('no-batch')
  expect(read('b')).toBe('2')
})

test('a turn that has come back before an earlier one is undone without it', async () => {
  const passTime = stopClock()
  const { tracker, turn, read, at } = setUp()
  turn('1', { a: '1', b: '1' })
  passTime()
  turn('2', { c: '2' })
  passTime()
  await tracker.undoLastTurn('s', { userMessageIds: ['2'] })
  writeFileSync(at('a'), '')
  tracker.updateLastTurnChangeAfter('s', at('a'), '')
  await tracker.rewindCode('s', '1')
  await tracker.redoLastTurn('s', { userMessageIds: ['2'] })
  await tracker.redoRewind('s')
  await tracker.undoLastTurn('s', { userMessageIds: ['2'] })
  expect([read('b'), read('c')]).toEqual(['1', null])
})

test('what was rejected stays so through two checkpoints, a second try and its undo', async () => {
  const passTime = stopClock()
  const { tracker, at, turn, change, read } = setUp({ a: '0' })
  tracker.startTurn({ sessionId: 's', userMessageId: '1' })
  change('a', '1')
  change('a', '2')
  tracker.endTurn()
  const beforeRejection = Date.now()
  passTime()
  writeFileSync(at('a'), '0')
  tracker.updateLastTurnChangeAfter('s', at('a'), '0')
  const afterRejection = Date.now()
  for (const time of [beforeRejection, afterRejection]) {
    passTime()
    await tracker.followRestore([at('a')], time)
  }
  tracker.replaceTurns('s', ['1'], '2')
  turn('2', { b: '2' })
  expect((await tracker.undoLastTurn('s', { userMessageIds: ['2'] })).skipped).toEqual([])
  expect([read('a'), read('b')]).toEqual(['0', null])
})

test("what was rejected of a first try counts as the second one's when a checkpoint brings it back", async () => {
  const passTime = stopClock()
  const { tracker, at, turn, turnsOf } = setUp({ a: '0', b: '0' })
  turn('1', { a: '1', b: '1' })
  const beforeRejection = Date.now()
  passTime()
  writeFileSync(at('a'), '0')
  tracker.updateLastTurnChangeAfter('s', at('a'), '0')
  tracker.replaceTurns('s', ['1'], '2')
  turn('2')
  writeFileSync(at('a'), '1')
  await tracker.followRestore([at('a')], beforeRejection)
  expect(turnsOf()).toEqual(['2'])
})

test('a restored checkpoint is followed in chats that are not open', async () => {
  const { turn, at, start, read } = setUp({ a: '0' })
  turn('1', { a: '1' })
  writeFileSync(at('a'), '0')
  await start().followRestore([at('a')], 1)
  turn('1', { a: '2' }, 'other')
  expect(await start('s').rewindCode('s', '1')).toMatchObject({ reason: 'no-target' })
  expect(read('a')).toBe('2')
})

test('what is discarded is followed in chats that are not open', async () => {
  const name = '灯 "1".ino'
  const { turn, at, start } = setUp({ [name]: '0', a: '0' })
  turn('1', { [name]: '"path":"' }, 'one')
  turn('1', { a: '1' }, 'other')
  writeFileSync(at(name), '0')
  writeFileSync(at('a'), '0')
  await start().followDiscard([at(name), at('b')])
  const restarted = start('one', 'other')
  expect(['one', 'other'].map((id) => restarted.getSessionBatches(id).length)).toEqual([0, 1])
})

test('each session keeps its own twenty turns, and knows which changes it can no longer take back', () => {
  const { start, turn, turnsOf } = setUp()
  turn('only', { b: '' }, 'other')
  for (let id = 0; id <= 20; id++) turn(`${id}`, { a: `${id}` })
  expect([turnsOf()[0], turnsOf().length, turnsOf('other')]).toEqual(['1', 20, ['only']])
  expect(start('s').getSettledRequests('s')).toEqual(['0'])
})

test('a file changed twice is one record for the review, and is undone whole after a rejection', async () => {
  const { tracker, start, change, at, read } = setUp({ a: '0\n' })
  tracker.startTurn({ sessionId: 's' })
  change('a', '1\n')
  change('a', '2\n3\n')
  tracker.endTurn()
  expect(tracker.getSessionBatches('s')).toMatchObject([
    { fileCount: 2, paths: [at('a')], added: 3, removed: 2 },
  ])

  writeFileSync(at('a'), '2\n')
  tracker.updateLastTurnChangeAfter('s', at('a'), '2\n')
  expect(mergeFileChanges(tracker.getLastTurnChanges('s')?.changes)).toMatchObject([
    { before: '0\n', after: '2\n' },
  ])
  await start('s').undoLastTurn('s')
  expect(read('a')).toBe('0\n')
})

test.each([
  ['0\n1\n2\n3\n4\n', '0\n1\n2\n3\n4\nmine\n'],
  [null, 'mine\n'],
])("what the user writes between two changes to a file is not the agent's: %j", (before, expected) => {
  const edit = { kind: 'file', path: 'a' } as const
  const between = 'A\n1\n2\n3\n4\nmine\n'
  const after = between.replace('2', 'B')
  const changes = [
    { ...edit, before, after: 'A\n1\n2\n3\n4\n' },
    { ...edit, before: between, after },
  ]
  expect(mergeFileChanges(changes)).toEqual([{ ...edit, before: expected, after }])
})

test('a turn that was reviewed is so after a restart', () => {
  const { tracker, start, turn } = setUp()
  turn('1', { a: '' })
  tracker.markReviewed(tracker.getLastTurnChanges('s')!)
  expect(start('s').getLastTurnChanges('s')?.isReviewed).toBe(true)
})

test('what the user has taken back is known of each turn for as long as it is gone', async () => {
  const passTime = stopClock()
  const { tracker, turn, at, start } = setUp({ a: '0' })
  turn('1', { a: '1' })
  turn('2', { b: '2' })
  const takenBack = () => [...tracker.takenBackRequests()]
  await tracker.undoLastTurn('s')
  expect(takenBack()).toEqual(['2'])
  await tracker.redoLastTurn('s')
  expect(takenBack()).toEqual([])

  const beforeRejection = Date.now()
  passTime()
  tracker.updateLastTurnChangeAfter('s', at('b'), 'part of 2')
  expect(takenBack()).toEqual(['2'])
  passTime()
  await tracker.followRestore([at('b')], beforeRejection)
  expect(takenBack()).toEqual([])
  expect([...start('s').takenBackRequests()]).toEqual([])

  await tracker.rewindCode('s', '1')
  turn('3')
  expect(takenBack()).toEqual(['1', '2'])
})

test('what a redo could not bring back does not count as there, and a later redo still brings it', async () => {
  const { tracker, turn, at, read, turnsOf } = setUp({ a: '0' })
  turn('1', { a: '1' })
  await tracker.undoLastTurn('s')
  writeFileSync(at('a'), 'mine')
  await tracker.redoLastTurn('s')
  // The reply of a second try does not tell of it.
  tracker.replaceTurns('s', ['1'], '2')
  expect([turnsOf(), [...tracker.takenBackRequests()]]).toEqual([[], ['1']])
  writeFileSync(at('a'), '0')
  await tracker.undoLastTurn('s')
  await tracker.redoLastTurn('s')
  expect([read('a'), turnsOf(), [...tracker.takenBackRequests()]]).toEqual(['1', ['2'], []])
})

test('a redo does not make a file again that the user had renamed before the undo', async () => {
  const { tracker, turn, at } = setUp()
  turn('1', { a: '1', b: '1' })
  renameSync(at('a'), at('mine'))
  await tracker.undoLastTurn('s')
  const result = await tracker.redoLastTurn('s', { userMessageIds: ['1'] })
  expect(result).toMatchObject({ reverted: [{ path: at('b') }], skipped: [] })
  expect([existsSync(at('a')), existsSync(at('b'))]).toEqual([false, true])
})

test('a file of which the user has rejected everything is not counted among those to take back', () => {
  const { tracker, turn, at } = setUp()
  turn('1', { a: '1', b: '1' })
  tracker.updateLastTurnChangeAfter('s', at('b'), null)
  expect(tracker.getSessionBatches('s')).toMatchObject([{ paths: [at('a')] }])
})

test('a damaged turns file loses only its damaged entries, and an odd id never becomes a path', () => {
  const { tracker, turn, at } = setUp()
  const changes = [
    7,
    { kind: 'file' },
    { kind: 'link', path: 'x' },
    { kind: 'file', path: 'a', before: 7, after: '' },
  ]
  tracker.loadSessionTurns('s', [null, { sessionId: 'other', changes }, { sessionId: 's', changes }])
  expect(tracker.getSessionBatches('s')).toMatchObject([{ paths: ['a'] }])
  turn('1', { a: '' }, '../out')
  expect(existsSync(at('out.json'))).toBe(false)
})

test('turns with small changes take no more memory than what is saved of them', async () => {
  setFlagsFromString('--expose-gc')
  const collectGarbage: () => void = runInNewContext('gc')
  const { turn, at } = setUp()
  const held = () => {
    collectGarbage()
    return process.memoryUsage().arrayBuffers
  }
  const before = held()
  const ids = Array.from({ length: 100 }, (_, session) => `s${session}`)
  for (const id of ids) turn('1', { a: 'x'.repeat(2000) }, id)
  const saved = ids.reduce((sum, id) => sum + statSync(at(`turns/${id}.json`)).size, 0)
  // The memory of what is collected is given back a little later.
  await expect.poll(held).toBeLessThan(before + 2 * saved)
})
