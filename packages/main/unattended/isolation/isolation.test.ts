/*
 * Runs the whole path of an isolated copy against real folders: making it, working in it, sweeping
 * it away, and carrying its changes back as a patch. The tests that make copies point the
 * temporary folder at one of their own, so a leftover shows up in a plain listing of it. The two
 * patch tests need no copy: one builds a patch from change records with made-up paths, the other
 * applies a handwritten patch to a project.
 */
import {
  chmodSync,
  existsSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  symlinkSync,
  truncateSync,
} from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { parsePatch, patchStats } from '@larkspan/core/unattended/runPatch.ts'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { expect, test, vi } from 'vitest'
import { say } from '../../base/say.ts'
import { workspaceBaseFor } from '../../git/checkpoints/workspaceBaseFor.ts'
import type { Files } from '../../git/testing/Folder.ts'
import { freshProject, withGbk } from '../../git/testing/freshProject.ts'
import { applyRunPatch, describeApplyResult } from './applyRunPatch.ts'
import { buildPatchFromBatch } from './buildPatchFromBatch.ts'
import { createIsolatedWorkspace } from './createIsolatedWorkspace.ts'
import { cleanupStaleIsolatedWorkspaces, removeIsolatedWorkspace } from './removeIsolatedWorkspace.ts'
import { runTaskCommand } from './taskCommand.ts'

function setUp(files: Files = {}) {
  const temp = tempFolder()
  const made = freshProject(files)
  // os.tmpdir() reads TMPDIR at each call on POSIX systems, so this must come before the first
  // copy is made.
  vi.stubEnv('TMPDIR', temp)
  return { ...made, temp }
}

test('a repository is copied as it is now, or as of its last commit, without a trace', async () => {
  const { project, root, temp } = setUp()
  project.init().commit({ 'a.ino': 'old', '.gitignore': 'secret' })
  project.write({ 'a.ino': 'new', 'b.h': '', secret: '' })

  const now = await createIsolatedWorkspace(root, { base: await workspaceBaseFor(root) })
  // This base names no real commit, so the copy must fall back to the last commit and hold 'old',
  // while the first one holds 'new'.
  const committed = await createIsolatedWorkspace(root, { base: { commit: 'gone', gitDir: temp } })
  // The untracked b.h comes along; secret does not, because .gitignore names it.
  expect(readdirSync(now.dir)).toEqual(['.git', '.gitignore', 'a.ino', 'b.h'])
  expect([now, committed].map(({ dir }) => basename(dir))).toEqual(Array(2).fill(basename(root)))
  expect([now, committed].map(({ dir }) => readFileSync(join(dir, 'a.ino'), 'utf8'))).toEqual(['new', 'old'])

  await Promise.all([now.dispose(), committed.dispose()])
  expect(readdirSync(temp)).toEqual([])
  // The one line left is the project itself, so git has forgotten both copies too.
  expect(project.git('worktree', 'list').split('\n')).toHaveLength(1)
})

test.each(['filter.x.smudge', 'filter.x.process', 'core.fsmonitor', 'core.hooksPath'])(
  "neither the copy of a repository nor a task's command in it runs what the folder names as its %s",
  async (setting) => {
    const { project, root } = setUp()
    project.init().commit({ 'a.ino': 'a', '.gitattributes': '* filter=x' })
    // The marker file betrays any run. The closing cat passes its input through, so a filter that
    // did run would leave the content right and only the marker would tell.
    const program = `#!/bin/sh\ntouch "${project.path('ran')}"; cat`
    project.write({ 'hooks/post-checkout': program, 'hooks/post-index-change': program })
    // Git skips a hook that is not executable, and the test would then pass for the wrong reason.
    chmodSync(project.path('hooks/post-checkout'), 0o755)
    chmodSync(project.path('hooks/post-index-change'), 0o755)
    // A hooks path needs a folder; the other settings need a command, so slice(10) cuts off the
    // first line, which is "#!/bin/sh" and its line break.
    project.git('config', setting, setting === 'core.hooksPath' ? project.path('hooks') : program.slice(10))
    for (const base of [await workspaceBaseFor(root), undefined]) {
      const { dir } = await createIsolatedWorkspace(root, { base })
      // Between them these give git occasion to ask the file monitor, run the filters and call
      // both hooks.
      await runTaskCommand('git status; git add -A; git checkout -b new', { cwd: dir })
      expect(readFileSync(join(dir, 'a.ino'), 'utf8')).toBe('a')
      expect(existsSync(project.path('ran'))).toBe(false)
    }
  },
)

test('a plain copy leaves generated folders out, and its links do not lead back', async () => {
  const { project, root } = setUp({ 'a.ino': 'a', 'src/b.h': 'b', 'src/build/c.o': '', 'node_modules/d': '' })
  symlinkSync('a.ino', project.path('link'))
  const { dir, kind } = await createIsolatedWorkspace(root)
  expect(basename(dir)).toBe(basename(root))
  expect([kind, readdirSync(dir, { recursive: true }).sort()]).toEqual([
    'copy',
    ['a.ino', 'link', 'src', 'src/b.h'],
  ])
  // The link keeps its relative target, which resolves to the copy's own a.ino and not to the real
  // one.
  expect(readlinkSync(join(dir, 'link'))).toBe('a.ino')
})

test('a folder that is gone or too large is refused, and nothing stays behind', async () => {
  const { project, root, temp } = setUp({ big: '' })
  // This sets the size of the file to 301 MB without writing that much data.
  truncateSync(project.path('big'), 301 * 1024 * 1024)
  await expect(createIsolatedWorkspace(root)).rejects.toThrow('301MB')
  await expect(createIsolatedWorkspace(`${root}2`)).rejects.toThrow(
    say('isolation.noWorkspace', { path: `${root}2` }),
  )
  expect(readdirSync(temp)).toEqual([])
})

test('only old copies that nobody needs are swept, and never a folder that is no copy', async () => {
  const { root, temp } = setUp({ 'a.ino': '' })
  const [kept, left] = [await createIsolatedWorkspace(root), await createIsolatedWorkspace(root)]
  // Both copies are new and their process is alive, so neither age nor orphanhood lets them go.
  expect(await cleanupStaleIsolatedWorkspaces({ root: temp })).toBe(0)
  // One hour ahead is past the limit of 30 minutes, so only the protection can save the first
  // copy.
  await cleanupStaleIsolatedWorkspaces({ root: temp, now: Date.now() + 3_600_000, protect: [kept.dir] })
  // The parent of root does not bear the name of a copy's folder, so this call must do nothing.
  await removeIsolatedWorkspace(root)
  expect([kept.dir, dirname(left.dir), root].map(existsSync)).toEqual([true, false, true])
})

test('a patch has each changed file of the copy once', () => {
  const edit = (path: string, before: string | null, after: string) => ({
    kind: 'file' as const,
    path,
    before,
    after,
  })
  // The first three entries belong in the patch: two successive edits of one file, and a new file
  // whose folder merely begins with two dots. The last three do not: an edit that is undone again,
  // 1 to 2 to 1, and a file outside the copy.
  const changes = [
    ...[edit('/c/a', '\uFEFF1', '\uFEFF2'), edit('/c/..b/new', null, 'x\ny'), edit('/c/a', '2', '3\n4\n5')],
    ...[edit('/c/same', '1', '2'), edit('/c/same', '2', '1'), edit('/elsewhere', '1', '2')],
  ]
  const files = parsePatch(buildPatchFromBatch({ changes }, '/c', '/real') ?? '')?.files ?? []
  // Successive edits become one entry with the first before and the last after, without the byte
  // order mark.
  expect(files).toEqual([edit('a', '1', '3\n4\n5'), edit('..b/new', null, 'x\ny')])
  // Three lines of a and two of the new file make 5 added; the old line of a is the 1 removed.
  expect(patchStats(files)).toEqual({ added: 5, removed: 1 })
  expect(buildPatchFromBatch({ changes: changes.slice(3) }, '/c', '/real')).toBeNull()
})

test("applying keeps the user's changes and the files' encodings, and stays inside the project", async () => {
  const { project, root, home } = setUp({
    gbk: withGbk('1'),
    bom: '\uFEFF1',
    mine: 'mine',
    'a.ino': '\uFEFF// mine\r\n1\r\n2\r\n3\r\n4\r\n',
    'diagram.json': '{\n\n\n\n}',
    done: '2',
    old: '1',
  })
  symlinkSync(home.root, project.path('out'))
  // A row with a reason must be skipped for it; the six without one count as applied. That
  // includes done, which already has the wanted content.
  const rows: [path: string, before: string | null, after: string | null, reason?: string][] = [
    ['gbk', '// 中文\n1', '// 中文\n2'],
    ['bom', '1', '2'],
    ['done', '1', '2'],
    ['src/new', null, '2'],
    ['old', '1', null],
    ['a.ino', '1\n2\n3\n4\n', '1\n2\n3\n4\n// run\n'],
    ['./a.ino', '1\n2\n3\n4\n', '1!\n2\n3!\n4\n', say('patch.touching', { lines: '1–2' })],
    ['diagram.json', '\n\n\n\n}', '\n\n\n\n', say('patch.changedNotWritten')],
    ['mine', null, '2', say('patch.changedNotWritten')],
    ['gone', '1', '2', say('patch.changedNotWritten')],
    ['./mine', '1', null, say('patch.changedNotDeleted')],
    ['../blink/x', null, '2', say('patch.outside')],
    ['src\\.GIT\\config', null, '2', say('patch.versionControl', { segment: '.GIT' })],
    ['out/x', null, '2', say('patch.linkOutside')],
  ]
  const patch = JSON.stringify({ files: rows.map(([path, before, after]) => ({ path, before, after })) })
  // The one selected entry is a deletion, which is not allowed here, so nothing is applied and the
  // other 13 count as not selected. The project stays as it was for the second call.
  expect(await applyRunPatch(root, patch, { only: ['old'] })).toMatchObject({
    applied: 0,
    notSelected: rows.length - 1,
  })

  const result = await applyRunPatch(root, patch, { allowDelete: true })
  expect(result.skipped).toEqual(rows.flatMap(([path, , , reason]) => (reason ? { path, reason } : [])))
  expect(readFileSync(project.path('gbk'))).toEqual(withGbk('2'))
  expect(['bom', 'src/new', 'mine'].map(project.read)).toEqual(['\uFEFF2', '2', 'mine'])
  expect(project.read('a.ino')).toBe('\uFEFF// mine\r\n1\r\n2\r\n3\r\n4\r\n// run\r\n')
  expect(existsSync(project.path('old'))).toBe(false)
  expect(describeApplyResult(result)).toMatch(
    /^已应用 6 个文件（含 1 个删除）；跳过 8 个（.\/a\.ino：.* …）$/,
  )
})
