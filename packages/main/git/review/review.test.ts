import { existsSync, readFileSync } from 'node:fs'
import { selectionKeys } from '@larkspan/core/git/review.ts'
import { mergeFileChanges } from '@larkspan/engine/changes/FileChange.ts'
import { fileChangeTracker } from '@larkspan/engine/changes/FileChangeTracker.ts'
import { safeReadFile } from '@larkspan/engine/changes/snapshots.ts'
import { expect, test } from 'vitest'
import { say } from '../../base/say.ts'
import type { Files, Folder } from '../testing/Folder.ts'
import { freshProject, git, must, withGbk } from '../testing/freshProject.ts'

const sketch = (first: string, last: string) => `${first}\n1\n2\n3\n4\n5\n6\n7\n${last}\n`

/** Answers the review of the turn, and what can be ticked in it. */
async function turn(project: Folder, files: Files) {
  fileChangeTracker.startTurn({ sessionId: 'chat', userMessageId: project.root })
  for (const [name, content] of Object.entries(files)) {
    const path = project.path(name)
    const before = safeReadFile(path)
    project.write({ [name]: content })
    fileChangeTracker.track({ kind: 'file', path, before, after: safeReadFile(path) })
  }
  fileChangeTracker.endTurn()
  return reviewOf(project)
}

async function reviewOf({ root }: Folder) {
  const { review } = await must(git.review('chat', root))
  return { review, keys: review.files.flatMap(selectionKeys) }
}

test('what is kept is staged, what is not is taken back, and each file tells how it went', async () => {
  const { project, root } = freshProject({ a: sketch('a', 'z'), kept: '1', back: '1', '.gitignore': '.env' })
  project.init().commit().write({ draft: '1' })
  const { keys } = await turn(project, {
    a: sketch('A', 'Z'),
    kept: null,
    back: null,
    draft: null,
    '.env': 'x',
    logo: 'a\0',
  })
  const { result } = await must(
    git.applyAndStage(
      'chat',
      root,
      keys.slice(1).filter((key) => key !== 'back#delete'),
    ),
  )
  expect(result.files.filter(({ staged }) => !staged).map(({ relPath }) => relPath)).toEqual([
    'back',
    '.env',
    'logo',
  ])
  expect([project.read('a'), project.read('back')]).toEqual([sketch('a', 'Z'), '1'])
  expect(project.git('status', '--short')).toBe('M  a\nD  kept\n?? logo')
  expect((await reviewOf(project)).review.files).toEqual([])
  // The deletion that the user has refused is no part of the turn any more.
  expect((await fileChangeTracker.undoLastTurn('chat')).skipped).toEqual([])
  await fileChangeTracker.redoLastTurn('chat')
  expect([project.read('back'), existsSync(project.path('kept'))]).toEqual(['1', false])
})

test('a rejected hunk leaves the file and the review, and the ids from before it are refused', async () => {
  const { project, root, sent } = freshProject({ a: withGbk(sketch('a', 'z')) })
  const { keys } = await turn(project.init(), { a: withGbk(sketch('A', 'Z')) })
  expect(await git.reviewRejectHunk('chat', project.path('a'), 'a', keys.slice(1))).toMatchObject({
    applied: 1,
  })
  expect(sent('ai:fileChanged')).toEqual([
    { path: project.path('a'), content: `// 中文\n${sketch('a', 'Z')}`, withoutTab: true },
  ])
  expect((await reviewOf(project)).keys).toHaveLength(1)

  expect(await git.applyAndStage('chat', root, keys)).toEqual({ ok: false, error: say('git.review.stale') })
  expect(readFileSync(project.path('a'))).toEqual(withGbk(sketch('a', 'Z')))
  await must(git.reviewRejectHunk('chat', project.path('a'), 'a', []))
  expect((await reviewOf(project)).review.files).toEqual([])
})

test("what the user has written since stays, and does not become the agent's", async () => {
  const { project, root } = freshProject({ a: sketch('a', 'z'), b: sketch('a', 'z'), gone: 'old' })
  await turn(project.init().commit(), { a: sketch('A', 'Z'), b: sketch('A', 'z'), gone: null })
  project.write({ a: sketch('mine', 'Z'), b: sketch('A', 'mine'), gone: 'mine' })
  const { result } = await must(git.applyAndStage('chat', root, []))
  expect(result.files).toMatchObject([{ staged: false, skipped: [{}] }, { staged: true }, { staged: false }])
  // What could not be found can still be chosen.
  expect((await reviewOf(project)).review.files).toMatchObject([{ relPath: 'a' }, { relPath: 'gone' }])
  expect(['a', 'b', 'gone'].map(project.read)).toEqual([sketch('mine', 'Z'), sketch('a', 'mine'), 'mine'])
  expect(mergeFileChanges(fileChangeTracker.getLastTurnChanges('chat')?.changes)[1]).toMatchObject({
    after: sketch('a', 'z'),
  })
})

test('a file that the turn has made goes with its last line, unless the user has written in it', async () => {
  const { project, root } = freshProject({ kept: '1' })
  await turn(project.init().commit(), { made: '1\n', shared: '1\n', one: '1\n' })
  project.write({ shared: '1\nmine\n' })
  const { keys } = await reviewOf(project)
  expect(await git.reviewRejectHunk('chat', project.path('one'), 'one', [])).toMatchObject({ applied: 1 })
  const { result } = await must(git.applyAndStage('chat', root, []))
  expect([keys.length, result.hasSkipped]).toEqual([3, false])
  expect(['made', 'one', 'shared'].map((name) => existsSync(project.path(name)))).toEqual([
    false,
    false,
    true,
  ])
  expect([project.read('shared'), project.git('status', '--short')]).toEqual(['mine\n', '?? shared'])
  // Nothing is left that an undo could skip.
  expect((await fileChangeTracker.undoLastTurn('chat')).skipped).toEqual([])
})

test('what the user had staged before the review leaves the index with the change', async () => {
  const { project, root } = freshProject({ kept: '1', gone: '1' })
  const { keys } = await turn(project.init().commit(), { kept: '2', gone: null, made: '1' })
  project.git('add', '-A')
  await must(git.applyAndStage('chat', root, keys.slice(0, 1)))
  expect(project.git('status', '--short')).toBe('M  kept')
})

test('what the user has git discard, or takes back in the editor, leaves the review', async () => {
  const { project, root } = freshProject({ a: '1', b: '1', c: '1' })
  await turn(project.init().commit(), { a: '2', b: null, c: '2' })
  await must(git.discard(root, ['b']))
  const { keys } = await reviewOf(project)
  project.write({ c: '1' })
  expect((await reviewOf(project)).review.files).toMatchObject([{ relPath: 'a' }])
  // It may have been saved only by the press of the button.
  expect((await must(git.applyAndStage('chat', root, keys))).result.files).toMatchObject([{ relPath: 'a' }])
})

test('what the turn has changed and then deleted with its folder is no change to review', async () => {
  const { project } = freshProject({ 'd/a': '1', b: '1' })
  await turn(project, { 'd/a': '2', b: '2' })
  fileChangeTracker.startTurn({ sessionId: 'chat', userMessageId: project.root })
  fileChangeTracker.track({ kind: 'folder', path: project.path('d'), before: { a: '2' }, after: null })
  fileChangeTracker.endTurn()
  expect((await reviewOf(project)).review.files).toMatchObject([{ absPath: project.path('b') }])
})

test('without a repository the files go by their full paths', async () => {
  const { project } = freshProject()
  const { review } = await turn(project, { a: '1\n' })
  expect(review).toMatchObject({ repoRoot: null, files: [{ relPath: project.path('a'), addLines: 1 }] })
})
