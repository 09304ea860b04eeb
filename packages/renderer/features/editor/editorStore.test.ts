/*
 * Runs the real editor store against a fake core, with an in-memory record as the disk, and checks
 * that no save, merge, project switch or closing loses typed text or writes over another
 * program's. Before each test the mocks and the store are reset and a project is opened, which
 * leaves one clean tab for A. Tests then edit through store actions, change `disk` directly to
 * play another program, and compare tab, banner and disk. Work on files goes through `inTurn`, so
 * a test that only sends an event has to wait for its turn before it looks.
 */
import type { ProjectInfo } from '@larkspan/core/types/project.ts'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { t } from '../../base/i18n/text.ts'
import { confirmStore } from '../../base/kit/askToConfirm.ts'
import { showToast } from '../../base/kit/showToast.ts'
import { uiStore } from '../../base/state/uiStore.ts'
import { bridge, diskError, fakeCore } from '../../base/testing/fakeBridge.ts'
import { answerBeforeClose } from './answerBeforeClose.ts'
import { inTurn } from './disk.ts'
import { drafts } from './drafts.ts'
import { saveCurrentFileWithToast } from './editorActions.ts'
import { editorStore, findTab } from './editorStore.ts'
import { followDisk } from './followDisk.ts'
import { keepEdits } from './keepEdits.ts'
import { openPath } from './openPath.ts'
import { baseName } from './paths.ts'
import { closeFileSaveIfDirty, saveForClosing } from './saveForClosing.ts'

// Vitest lifts these mocks above the imports, so the store gets the fake bridge as soon as it is
// loaded.
vi.mock('../../base/bridge.ts', () => import('../../base/testing/fakeBridge.ts'))
vi.mock('../../base/kit/showToast.ts')
// A successful save dispatches an event on `window`; a bare EventTarget is enough for that without
// a DOM.
vi.stubGlobal('window', new EventTarget())

/**
 * The two roots matter: the fake core refuses a path outside the current workspace, so saving A
 * while /two/q is current fails.
 */
const [A, B, C, OTHER] = ['/one/p/a.ino', '/one/p/b.h', '/one/p/c.h', '/two/q/q.ino']
/**
 * This is the getter itself, not a state. Call it anew after each action, since a state held from
 * before would show the old tabs.
 */
const editor = editorStore.getState
let disk: Record<string, string>
let isDiskFull: boolean
/** Runs once, while the core is busy with the next request of that kind. */
let during: { save?: () => void; read?: () => void }

const projectOf = (path: string, ...files: string[]): ProjectInfo => ({
  name: baseName(path),
  path,
  mainFile: '',
  projectType: 'arduino',
  files: files.map((file) => ({ name: baseName(file), path: file, relativePath: '', size: 1, isDir: false })),
})
/**
 * An empty turn ends only after the turns queued before it, so awaiting it waits for work that an
 * event has started.
 */
const allDone = () => inTurn(async () => {})

beforeEach(async () => {
  disk = { [A]: 'a', [B]: 'b', [C]: 'c', [OTHER]: 'q' }
  isDiskFull = false
  during = {}
  let workspace = ''
  // The hook is removed before it runs, so a request that it sets off cannot run it again. It runs
  // before the workspace check and before the full-disk check, and so also takes effect when the
  // request itself then fails.
  const touch = (path: string, kind: 'save' | 'read') => {
    const meanwhile = during[kind]
    delete during[kind]
    meanwhile?.()
    if (!path.startsWith(workspace)) throw new Error('outside the workspace')
  }
  fakeCore.reset()
  fakeCore.answer('workspace:setCurrent', ({ path }) => (workspace = path))
  fakeCore.answer('project:readFile', ({ path }) => {
    touch(path, 'read')
    return disk[path] ?? Promise.reject(diskError('ENOENT'))
  })
  // Success answers with undefined. The store tries again only on an explicit false, so this fake
  // never sets off those retries.
  fakeCore.answer('project:save', ({ path, content }) => {
    touch(path, 'save')
    if (isDiskFull) throw diskError('ENOSPC')
    disk[path] = content
  })
  vi.mocked(showToast).mockClear()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // The state is put back first, so that opening the project finds no edits of the test before and
  // has nothing to save.
  editorStore.setState(editorStore.getInitialState())
  await editor().openProject(projectOf('/one/p', A, B, C))
})

// The save sends "a1", and the hook types "a12" before it is written. The tab then has to count
// "a1" as saved and stay dirty. Typing "a1" again makes it equal to the disk, so the next save has
// nothing to do.
test('what is typed during a save stays unsaved', async () => {
  editor().updateFileContent(A, 'a1')
  during.save = () => editor().updateFileContent(A, 'a12')
  expect(await editor().saveCurrentFile()).toBe('saved')
  expect(findTab(A)).toMatchObject({ content: 'a12', savedContent: 'a1', dirty: true })
  editor().updateFileContent(A, 'a1')
  expect(await editor().saveCurrentFile()).toBe('skipped')
})

test.each([
  [diskError('ENOSPC'), t('editor.saveFailed')],
  [new Error('Another program is using "a.ino"'), 'Another program is using "a.ino"'],
])('a save that fails with "%s" tells "%s"', async (error, told) => {
  // An error with a code is the disk's and gets the general message; one without a code is a
  // sentence from the core and is shown as it is.
  fakeCore.answer('project:save', () => Promise.reject(error))
  editor().updateFileContent(A, 'a1')
  await saveCurrentFileWithToast()
  expect(showToast).toHaveBeenCalledExactlyOnceWith(told)
})

test("Save writes over another program's work only once the user has chosen to", async () => {
  editor().updateFileContent(A, 'mine')
  disk[A] = 'theirs' // and no watcher has told of it yet
  // The second press must not count as consent: being stale blocks the save until `keepMyEdits`
  // takes "theirs" as the text on disk, after which the same save may replace it.
  for (const _press of ['first', 'second'])
    expect([await editor().saveCurrentFile(), disk[A]]).toEqual(['stale', 'theirs'])
  editor().keepMyEdits(A)
  expect([await editor().saveCurrentFile(), disk[A]]).toEqual(['saved', 'mine'])
})

/**
 * One digit to a line, so a digit names both a line and its text: `replaced(TEN, '09')` turns the
 * first and the last line into "x".
 */
const TEN = [...'0123456789'].map((line) => `${line}\n`).join('')
const replaced = (text: string, lines: string, by = 'x') => text.replace(RegExp(`[${lines}]`, 'g'), by)

/** The file begins as ten lines, and the user has changed the line 5 to "mine". */
const outsideChanges: [what: string, diskText: string, isMerged: boolean, file?: string][] = [
  ['other lines', replaced(TEN, '0129'), true],
  ['as many as seven of ten', replaced(TEN, '0123789'), true],
  ['nearly all lines', replaced(TEN, '01236789'), false],
  ['the edited line', replaced(TEN, '5'), false],
  ['the line below it', replaced(TEN, '6'), false],
  ['a file that is still being written', TEN.slice(0, 4), false],
  ['a circuit', replaced(TEN, '0'), false, '/one/p/diagram.json'],
]
for (const [what, diskText, isMerged, file = A] of outsideChanges) {
  test(`an edited tab meets a change of ${what}`, async () => {
    disk[file] = TEN
    // The tab of A was opened on "a". Opening the path again makes the clean tab take in the ten
    // lines, which then are the common text from which both sides' changes are measured.
    await openPath(file)
    editor().updateFileContent(file, replaced(TEN, '5', 'mine'))
    disk[file] = diskText
    expect(await editor().saveCurrentFile()).toBe(isMerged ? 'saved' : 'stale')
    expect(disk[file]).toBe(isMerged ? replaced(diskText, '5', 'mine') : diskText)
    expect(findTab(file)?.content).toContain('mine')
  })
}

test('the banner goes by itself once what others have written touches no edit', async () => {
  disk[A] = TEN
  await openPath(A)
  editor().updateFileContent(A, replaced(TEN, '5', 'mine'))
  for (const [diskText, isAsked] of [
    [replaced(TEN, '5'), true],
    [`${TEN}end\n`, false],
  ] as const) {
    editor().noteExternalChange(A, diskText)
    expect(A in editor().staleFiles).toBe(isAsked)
  }
  expect(findTab(A)?.content).toBe(`${replaced(TEN, '5', 'mine')}end\n`)
})

test('what the user restores on disk takes only the edits that it touches', async () => {
  disk[A] = TEN
  await openPath(A)
  editor().updateFileContent(A, replaced(TEN, '5', 'mine'))
  for (const [lines, content] of [
    ['0', replaced(replaced(TEN, '0'), '5', 'mine')],
    ['5', replaced(TEN, '5')],
  ] as const) {
    editor().noteExternalChange(A, replaced(TEN, lines), { diskWins: true })
    expect(findTab(A)?.content).toBe(content)
  }
})

test('a merge is told of once until the next save', async () => {
  disk[A] = TEN
  await openPath(A)
  editor().updateFileContent(A, replaced(TEN, '5', 'mine'))
  for (const line of ['0', '1']) editor().noteExternalChange(A, replaced(TEN, line))
  expect(showToast).toHaveBeenCalledOnce()
  // `disk[A]` is still the plain ten lines here, as the changes above were only reported. The save
  // therefore merges once more, without a toast, and once it has written, the next merge may be
  // told of again.
  await editor().saveAllDirty()
  editor().updateFileContent(A, replaced(TEN, '5', 'mine again'))
  editor().noteExternalChange(A, replaced(disk[A], '9'))
  expect(showToast).toHaveBeenCalledTimes(2)
})

test('who undoes a merge is asked, however often the file is read again; redo ends that', async () => {
  const mine = replaced(TEN, '5', 'mine')
  disk[A] = TEN
  await openPath(A)
  editor().updateFileContent(A, mine)
  disk[A] = replaced(TEN, '0')
  await editor().saveCurrentFile()
  const merged = disk[A]

  // The tab remembers fingerprints of both sides of the merge. Undo leads to the side before it,
  // so the tab drops its common text and asks; with that text kept, the next read would merge the
  // same lines in again.
  editor().updateFileContent(A, mine, { isFromHistory: true })
  await editor().saveAllDirty()
  expect([await editor().saveCurrentFile(), disk[A], findTab(A)?.content]).toEqual(['stale', merged, mine])
  // Redo reaches exactly the text on disk, so the tab is clean and no question is left.
  editor().updateFileContent(A, merged, { isFromHistory: true })
  expect([findTab(A)?.dirty, editor().staleFiles]).toEqual([false, {}])
  editor().updateFileContent(A, mine, { isFromHistory: true })
  // The choice also drops the remembered merge that began from this text, so reaching it again
  // through the history does not ask a second time.
  editor().keepMyEdits(A)
  expect([await editor().saveCurrentFile(), disk[A]]).toEqual(['saved', mine])
})

test('a file that is renamed or deleted under its edits comes back only at the user’s word', async () => {
  onTestFinished(followDisk())
  await openPath(B)
  for (const path of [A, B]) editor().updateFileContent(path, 'mine')
  delete disk[A] // and no watcher has told of it yet
  // B is written, while A is found missing, counts as failed and comes forward although B was
  // active.
  expect(await editor().saveAllDirty()).toEqual({ saved: 1, failed: 1 })
  expect([disk, editor().activeFileId]).toMatchObject([{ [B]: 'mine' }, A])
  expect(disk).not.toHaveProperty(A)

  // The file returns with the text from which the edits began, so nothing is left to choose: the
  // warning ends and the edits stay.
  disk[A] = 'a'
  fakeCore.send('project:fsChanged', { structural: true, changed: [A], removed: [] })
  await allDone()
  expect([findTab(A)?.content, editor().staleFiles]).toEqual(['mine', {}])

  delete disk[A]
  // The first save discovers that the file is gone and only warns. The second starts with that
  // warning already shown, which is what lets it create the file again.
  expect([await editor().saveCurrentFile(), await editor().saveCurrentFile()]).toEqual(['stale', 'saved'])
  expect(disk[A]).toBe('mine')
})

const leavings: [what: string, leave: () => Promise<unknown>][] = [
  ['closing the tab', () => closeFileSaveIfDirty(A)],
  ['closing the project', () => editor().closeSketch()],
  ['opening another project', () => editor().openProject(projectOf('/two/q', OTHER))],
]
for (const [what, leave] of leavings) {
  test(`${what} saves what is typed meanwhile too`, async () => {
    editor().updateFileContent(A, 'a1')
    // One save is not enough: after "a1" is written the tab is still dirty, and the leaving has to
    // go on until "a12" is on disk.
    during.save = () => editor().updateFileContent(A, 'a12')
    await leave()
    expect([disk[A], findTab(A)]).toEqual(['a12', undefined])
  })

  test(`${what} does not write over another program's work, and shows the tab`, async () => {
    editor().updateFileContent(A, 'mine')
    // With B in front, the last expectation proves that the refused tab was brought forward, not
    // merely left there.
    await openPath(B)
    disk[A] = 'theirs' // and no watcher has told of it yet
    // A refused leaving may reject, as opening a project does, or answer false, as closing one
    // does. Both are accepted here, and the state is what counts.
    await leave().catch(() => {})
    expect([disk[A], findTab(A)?.content, editor().activeFileId]).toEqual(['theirs', 'mine', A])
  })

  test(`${what} keeps edits that cannot be saved`, async () => {
    editor().updateFileContent(A, 'a1')
    isDiskFull = true
    await leave().catch(() => {})
    expect(findTab(A)).toMatchObject({ content: 'a1', dirty: true })
    isDiskFull = false
    expect(await editor().saveCurrentFile()).toBe('saved')
  })
}

test('that another program has changed a file, not the disk, is why no other project opens', async () => {
  editor().updateFileContent(A, 'mine')
  disk[A] = 'theirs'
  await expect(editor().openProject(projectOf('/two/q', OTHER))).rejects.toThrow('a.ino')
})

test('what is typed after the workspace has moved on is saved in the old one', async () => {
  // The read belongs to the new project's first file, so the workspace is already /two/q when
  // "late" is typed. The store must go back to /one/p to save A, then enter /two/q and read again.
  during.read = () => editor().updateFileContent(A, 'late')
  await editor().openProject(projectOf('/two/q', OTHER))
  expect(disk[A]).toBe('late')
  expect(editor().openFiles).toMatchObject([{ id: OTHER, content: 'q' }])
})

test('an edit that comes while the project closes is saved, and the core still lets go of the project', async () => {
  let current = ''
  const late = vi.fn(() => editor().updateFileContent(A, 'late'))
  fakeCore.answer('project:setCurrent', ({ path }) => {
    current = path
    // The edit comes just once, as the core lets go of the project. Coming at each attempt, it
    // would keep the closing in its loop for ever. Saving it enters the project again, so the core
    // must be told a second time to let go.
    if (!path && !late.mock.calls.length) late()
  })
  expect(await editor().closeSketch()).toBe(true)
  expect([disk[A], current]).toEqual(['late', ''])
})

test('a closed project that was its own workspace is not the next one’s', async () => {
  // The core may answer with another folder than it was asked for: here /home becomes the
  // project's own folder, and an empty path becomes the saved workspace.
  fakeCore.answer('workspace:setCurrent', ({ path }) => (path === '/home' ? '/home/p' : path || '/saved'))
  await editor().openProject(projectOf('/home/p'))
  expect(uiStore.getState().currentWorkspace).toBe('/home/p')
  await editor().closeSketch()
  expect(uiStore.getState().currentWorkspace).toBe('/saved')

  await editor().openProject(projectOf('/work/p'))
  await editor().closeSketch()
  expect(uiStore.getState().currentWorkspace).toBe('/work')
})

test('what is edited outside the tabs is saved before another project opens, or keeps this one open', async () => {
  const file = { id: 'draft', filePath: '/one/p/d.json', fileName: 'd.json', content: 'mine', isStale: false }
  const draft = {
    // The save takes a turn of its own, so the store has to call it before the turn of the switch;
    // within that turn each would wait for the other. It swallows the failure, and `unsaved` tells
    // of it by comparing with the disk.
    save: () => inTurn(() => bridge.project.save(file.filePath, file.content)).catch(() => {}),
    unsaved: () => (disk[file.filePath] === file.content ? undefined : { ...file, giveUp() {} }),
  }
  drafts.add(draft)
  // The set belongs to the module and `beforeEach` does not empty it, so a draft left here would
  // take part in later tests.
  onTestFinished(() => void drafts.delete(draft))
  const other = projectOf('/two/q', OTHER)
  isDiskFull = true
  await expect(editor().openProject(other)).rejects.toThrow()
  expect(editor().project?.path).toBe('/one/p')
  isDiskFull = false
  await editor().openProject(other)
  expect([editor().project?.path, disk[file.filePath]]).toEqual(['/two/q', 'mine'])
})

test('of two projects opened at once the second stays, and shows its main source', async () => {
  disk['/one/r/src/main.cpp'] = 'main'
  // Both calls take their number before either gets its turn. The first then finds itself outdated
  // and ends without an error or a switch. In the second, the README comes first in the list but
  // must not be the file shown.
  await Promise.all([
    editor().openProject(projectOf('/two/q', OTHER)),
    editor().openProject(projectOf('/one/r', '/one/r/README.md', '/one/r/src/main.cpp')),
  ])
  expect(editor().openFiles).toMatchObject([{ content: 'main', language: 'cpp' }])
})

test.each([
  ['cannot be read', undefined],
  ['is no text', 'ELF\0'],
])('a file that %s gets a toast and no tab', async (_what, content) => {
  if (content) disk['/one/p/x'] = content
  expect(await openPath('/one/p/x')).toBe(false)
  expect(editor().openFiles).toHaveLength(1)
  expect(showToast).toHaveBeenCalledOnce()
})

test('closing the active tab brings its right neighbour forward, or the last one', async () => {
  // Opening B again adds no tab, so the order is A, B, C with B active. Closing B leaves C in its
  // place; closing C leaves nothing there, and the last tab, A, takes over.
  for (const path of [B, C, B]) await openPath(path)
  editor().closeFile(B)
  expect(editor().activeFileId).toBe(C)
  editor().closeFile(C)
  expect(editor().activeFileId).toBe(A)
})

test('a renamed tab keeps its edits and its warning, and takes the new language', () => {
  editor().updateFileContent(A, 'mine')
  editor().noteExternalChange(A, 'theirs')
  editor().reassociateFile(A, '/one/p/a.md')
  expect(editor()).toMatchObject({
    openFiles: [{ fileName: 'a.md', language: 'markdown', content: 'mine', dirty: true }],
    activeFileId: '/one/p/a.md',
    staleFiles: { '/one/p/a.md': 'theirs' },
  })
})

test('changes on disk reach clean tabs and never overwrite edits', async () => {
  onTestFinished(followDisk())
  for (const path of [B, C]) await openPath(path)
  editor().updateFileContent(A, 'mine')
  disk = { [A]: 'theirs', [B]: 'written again' }
  // B is named both as changed and as removed, yet it is on disk, so its tab must live and take
  // the new text. C really is gone, and its clean tab closes.
  fakeCore.send('project:fsChanged', { structural: false, changed: [A, B], removed: [B, C] })
  await allDone()
  expect(editor().openFiles.map((tab) => tab.content)).toEqual(['mine', 'written again'])
  expect(editor().staleFiles).toEqual({ [A]: 'theirs' })

  editor().keepMyEdits(A)
  // The same text is told of again after the choice. It now equals what the tab holds as the
  // disk's text, so the banner must not return.
  fakeCore.send('project:fsChanged', { structural: false, changed: [A], removed: [] })
  await allDone()
  expect(editor().staleFiles).toEqual({})

  fakeCore.send('project:fsChanged', { structural: false, changed: [], removed: [A] })
  expect(findTab(A)).toMatchObject({ content: 'mine', dirty: true })
})

test('the window closes only once everything is saved', async () => {
  onTestFinished(answerBeforeClose(async () => {}))
  // The handler answers with the text on disk at that moment, so the recorded result shows that
  // the save came before the closing.
  const closeNow = vi.fn(() => disk[A])
  fakeCore.answer('window:closeNow', closeNow)
  editor().updateFileContent(A, 'mine')
  isDiskFull = true
  fakeCore.send('app:beforeClose', { mustGo: false, stopsAgent: false })
  await expect.poll(() => showToast).toHaveBeenCalledOnce()
  expect(fakeCore.requests.at(-1)).toEqual({ channel: 'window:keepOpen', input: { why: 'refused' } })
  isDiskFull = false
  fakeCore.send('app:beforeClose', { mustGo: false, stopsAgent: false })
  await expect.poll(() => closeNow.mock.results).toMatchObject([{ value: 'mine' }])
})

test('an agent at work stops only when the user says so, however often they ask to quit', async () => {
  onTestFinished(answerBeforeClose(async () => {}))
  // Keeps the answers to the window alone: the input where there is one, else the channel's name,
  // as for `window:closeNow`.
  const answers = () =>
    fakeCore.requests.flatMap(({ channel, input }) => (/^window:/.test(channel) ? [input ?? channel] : []))
  const ask = async () => {
    // Two requests meet one open question. Each must still get its own "asking" and its own final
    // answer, so one round gives four entries.
    for (let times = 0; times < 2; times++)
      fakeCore.send('app:beforeClose', { mustGo: false, stopsAgent: true })
    await expect.poll(() => confirmStore.getState().open?.question).toContain('An agent')
    return confirmStore.getState().open!.answer
  }
  const [asking, refused] = [{ why: 'asking' }, { why: 'refused' }]
  ;(await ask())(false)
  await expect.poll(() => answers()).toEqual([asking, asking, refused, refused])
  ;(await ask())(true)
  // The first four answers belong to the refused round.
  await expect.poll(() => answers().slice(4)).toEqual([asking, asking, 'window:closeNow', 'window:closeNow'])
})

test('closing again after a failed save asks whether to give the edits up', async () => {
  editor().updateFileContent(A, 'mine')
  isDiskFull = true
  expect(await saveForClosing()).toBe(false)
  // A refusal keeps the tab and its edits, so the next closing has to ask again; only a yes closes
  // the tab without saving.
  for (const isConfirmed of [false, true]) {
    const closing = saveForClosing()
    await expect.poll(() => confirmStore.getState().open?.question).toContain('a.ino')
    confirmStore.getState().open?.answer(isConfirmed)
    expect([await closing, !findTab(A)]).toEqual([isConfirmed, isConfirmed])
  }
})

// The edit turns "c" into "MINE". A change of "a" to "THEIRS" merges with it, while a change of
// "c" itself, or a missing file, leaves the edit in place with the banner.
test.each([
  ['nobody has touched the file', 'a\nb\nc\n', 'a\nb\nMINE\n', {}],
  ['another program has added to it', 'THEIRS\nb\nc\n', 'THEIRS\nb\nMINE\n', {}],
  ['another program has changed the same line', 'a\nb\nTHEIRS\n', 'a\nb\nMINE\n', { [A]: 'a\nb\nTHEIRS\n' }],
  ['it is gone', undefined, 'a\nb\nMINE\n', { [A]: null }],
])(
  'when nobody can be asked, what cannot be saved is there again with its project: %s',
  async (_, now, text, stale) => {
    onTestFinished(answerBeforeClose(async () => {}))
    const kept = new Map<string, { path: string }>()
    fakeCore.answer('unsaved:keep', (copy) => void kept.set(copy.path, copy))
    fakeCore.answer('unsaved:forget', ({ path }) => void kept.delete(path))
    fakeCore.answer('unsaved:find', ({ projectPath }) =>
      [...kept.values()].filter(({ path }) => path.startsWith(projectPath)),
    )
    disk[A] = 'a\nb\nc\n'
    await openPath(A)
    editor().updateFileContent(A, 'a\nb\nMINE\n')
    isDiskFull = true
    fakeCore.send('app:beforeClose', { mustGo: true, stopsAgent: true })
    await expect.poll(() => fakeCore.requests.at(-1)?.channel).toBe('window:closeNow')

    isDiskFull = false
    // An empty store stands for a page that starts anew: from here on, the edit exists only in
    // `kept`.
    editorStore.setState(editorStore.getInitialState())
    if (now === undefined) delete disk[A]
    else disk[A] = now
    // The project lists B alone, so a tab for A can come only from the kept texts.
    await editor().openProject(projectOf('/one/p', B))
    expect(editor()).toMatchObject({
      openFiles: [
        { id: B, dirty: false },
        { id: A, content: text, dirty: true },
      ],
      staleFiles: stale,
    })

    await editor().saveAllDirty()
    await keepEdits()
    // What could be saved is forgotten. A stale text was not written, so its copy must remain
    // until the user chooses.
    expect([...kept.keys()]).toEqual(Object.keys(stale))
    // Does nothing to a tab that is not stale. Otherwise it takes the disk's text, or closes the
    // tab where no file is left, and then no edit remains to be kept.
    editor().reloadFromDisk(A)
    await keepEdits()
    expect(kept.size).toBe(0)
  },
)

test.each([
  ['agents:start', () => bridge.agents.start({ prompt: 'Tidy up' })],
  ['agents:send', () => bridge.agents.send('run', 'And the rest')],
  ['agents:resolve', () => bridge.agents.resolve({ sessionId: 'run' })],
  ['schedule:runNow', () => bridge.schedule.runNow('task')],
  ['ai:planDecision', () => bridge.ai.planDecision('approve', undefined, 'plan')],
  ['ai:userQuestionDecision', () => bridge.ai.answerUserQuestion('question')],
] as const)('%s finds what was typed, and does not wait for a disk that is full', async (channel, start) => {
  const found: unknown[] = []
  // Records what the core would read from disk at the moment the request arrives. On the full disk
  // "more" cannot be written, but the request still goes through and finds "typed".
  fakeCore.answer(channel, () => void found.push(disk[A]))
  editor().updateFileContent(A, 'typed')
  await start()
  isDiskFull = true
  editor().updateFileContent(A, 'more')
  await start()
  expect(found).toEqual(['typed', 'typed'])
})

test('a request from within a turn of work on files is refused in the end, and the turns go on', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  editor().updateFileContent(A, 'typed')
  // The commit first asks for all edits to be saved, and that save queues behind the very turn
  // that waits for the commit. Only the time limit ends this: the edits are still unsaved, so the
  // commit is refused.
  const commit = inTurn(() => bridge.git.commit('/one/p', 'Wire it'))
  // The expectation is attached before the timers run, so that the rejection has a handler when it
  // comes.
  const refused = expect(commit).rejects.toThrow(t('editor.unsavedFirst'))
  await vi.runAllTimersAsync()
  await refused
  // Once the refused turn has ended, the save that was queued behind it still runs, which is why
  // "typed" is on disk.
  await allDone()
  expect(disk[A]).toBe('typed')
})
