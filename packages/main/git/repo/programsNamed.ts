/**
 * The programs that a repository itself has git start when something is changed there: its hooks, and what its settings
 * name. Settings that give the user's files or passwords away count too; the user's own and the usual ones of git-lfs
 * do not.
 */
import { existsSync, lstatSync, readlinkSync } from 'node:fs'
import { access } from 'node:fs/promises'
import { homedir } from 'node:os'
import { isAbsolute, join, relative, resolve } from 'node:path'
import { isRunnable } from '@larkspan/system/findProgram.ts'
import { listNames, textOf } from '@larkspan/system/lookAround.ts'
import { entriesOf, failureText } from '../gitOutput.ts'
import { type Repo, repoAt } from '../run/repoAt.ts'
import { GIT_LFS } from './lookSafely.ts'

const SETTINGS = [
  'core\\.(hookspath|fsmonitor|sshcommand|gitproxy|askpass|alternaterefscommand)',
  'filter\\..*\\.(clean|smudge|process)',
  'lfs\\.(extension\\..*\\.(clean|smudge)|customtransfer\\..*\\.path)',
  'merge\\..*\\.driver',
  'credential\\.(.*\\.)?helper',
  'remote\\..*\\.(uploadpack|receivepack|vcs)',
  'gpg\\.(.*\\.)?(program|defaultkeycommand)',
  'gc\\.recentobjectshook',
  // Since 2.54.
  'hook\\..*\\.command',
  // An address that begins with "ext::" is a command.
  'protocol\\.(ext\\.)?allow',
  // Cookies are written over any file; an unchecked server may be anybody's, and is shown the password.
  'http\\.(.*\\.)?(savecookies|ssl(verify|cainfo|capath))',
  // Where git-lfs is missing, its hooks would start this.
  'alias\\.lfs(\\.command)?',
]

/** A setting that starts nothing: a switch, a helper that belongs to git, what `git lfs install` writes. */
const HARMLESS: [key: RegExp, value: RegExp][] = [
  [/^core\.fsmonitor$/, /^(true|false|yes|no|on|off|\d*)$/i],
  [/^credential\./, /^[\w-]*$/],
  [/^filter\./, GIT_LFS],
  [/^protocol\./, /^never$/],
  [/^http\..*sslverify$/, /^(true|yes|on|1)$/i],
  // An empty switch is off.
  [/^(?!http\.)/, /^$/],
]

/** A hook that `git lfs install` writes has two commands; the first only complains where git-lfs is missing. */
const LFS_HOOK_LINE =
  /^(#!\/bin\/sh|#(?!!).*|command -v git-lfs >\/dev\/null 2>&1 \|\| \{ (echo|printf) >&2( "[^"$`]*")+; exit 2; \}|git lfs [a-z-]+ "\$@"|)$/

interface Setting {
  key: string
  value: string
  isUsersOwn: boolean
}

/** Each as the user finds it. Throws when git cannot tell. */
export async function programsNamed(repo: Repo): Promise<string[]> {
  const own = await programsOf(repo)
  // git looks into the repositories inside this one too, and obeys theirs there.
  const inner = await atEach(await innerRepositories(repo), repo, programsNamed)
  return [...new Set([...own, ...inner])]
}

async function programsOf(repo: Repo): Promise<string[]> {
  const settings = await readSettings(repo)
  const named = settings.filter(({ key, value, isUsersOwn }) => {
    const startsNothing = HARMLESS.some(([keys, values]) => keys.test(key) && values.test(value))
    return !isUsersOwn && key !== 'core.hookspath' && !startsNothing
  })
  const gitDir = resolve(repo.root, (await repo.ask('rev-parse', '--git-common-dir')) ?? '.git')
  return [
    ...named.map(({ key, value }) => `${key} = ${value}`),
    ...hooksOf(repo, settings, gitDir),
    ...linksIn(gitDir),
  ]
}

/** What a push starts besides: a repository on this computer that takes it runs its own hooks here. */
export async function programsPushedTo(repo: Repo): Promise<string[]> {
  const [remotes, chosen] = await Promise.all([
    repo.read(['remote', '-v']),
    repo.read(['config', '-z', '--get-regexp', '^(remote\\.pushdefault|branch\\..*\\.pushremote)$']),
  ])
  const addresses = [
    ...Array.from(remotes.stdout.matchAll(/\t(.*) \(push\)$/gm), ([, address]) => address!),
    ...entriesOf(chosen.stdout).map((entry) => entry.slice(entry.indexOf('\n') + 1)),
  ]
  const places = addresses
    .map((address) => (address.startsWith('file:') ? folderAt(address) : inHome(address)))
    .flatMap((path) => [path, `${path}.git`])
  const folders = await Promise.all(
    [...new Set(places)].map(async (path) => ((await isRepository(resolve(repo.root, path))) ? path : [])),
  )
  return atEach(folders.flat(), repo, programsOf)
}

/** What going on with a rebase starts besides: the commands that are left on its list. */
export async function programsInRebase(repo: Repo): Promise<string[]> {
  const list = await repo.ask('rev-parse', '--git-path', 'rebase-merge/git-rebase-todo')
  const text = (list && textOf(resolve(repo.root, list), Infinity)) || ''
  return Array.from(text.matchAll(/^[ \t]*(?:x|exec)[ \t]+(.+)/gm), ([, command]) => `rebase: ${command}`)
}

/** A network drive that is not there answers only after many seconds, in which everything else goes on. */
const isRepository = (path: string): Promise<boolean> =>
  access(join(path, '.git'))
    .catch(() => access(join(path, 'HEAD')))
    .then(
      () => true,
      () => false,
    )

/** As git reads it: a "%" may stand for itself, and only Windows asks another computer for the folder. */
export function folderAt(address: string, windows = process.platform === 'win32'): string {
  const { host, pathname } = new URL(address.replace(/%(?![\da-f]{2})/gi, '%25'))
  const path = decodeURIComponent(pathname)
  if (!windows) return path
  // Git for Windows also knows the drive C: as "/c".
  return host ? `//${host}${path}` : path.replace(/^\/([a-z]):?(?=\/)/i, '$1:')
}

/** What is found in other repositories, with the path of each. */
async function atEach(paths: string[], { root, runner }: Repo, find: typeof programsOf): Promise<string[]> {
  const found = paths.map(async (path) => {
    const programs = await find(repoAt(runner, resolve(root, path)))
    return programs.map((program) => `${path}: ${program}`)
  })
  return (await Promise.all(found)).flat()
}

async function readSettings(repo: Repo): Promise<Setting[]> {
  // An older git cannot say where a setting comes from, but can leave out those of the user.
  const hasScopes = repo.runner.isAtLeast(2, 26)
  const run = await repo.read([
    'config',
    '-z',
    ...(hasScopes ? ['--show-scope'] : ['--local', '--includes']),
    '--get-regexp',
    `^(${SETTINGS.join('|')})$`,
  ])
  // 1 says that there are none.
  if (run.code !== 0 && run.code !== 1) throw new Error(failureText(run))
  const fields = entriesOf(run.stdout)
  const scoped = hasScopes ? fields : fields.flatMap((field) => ['local', field])
  return scoped.flatMap((scope, index) => {
    // What this very run was given has the scope "command".
    if (index % 2 === 1 || scope === 'command') return []
    const [key = '', ...value] = scoped[index + 1]!.split('\n')
    return { key, value: value.join('\n'), isUsersOwn: scope === 'global' || scope === 'system' }
  })
}

function hooksOf(repo: Repo, settings: Setting[], gitDir: string): string[] {
  const moved = settings.findLast(({ key }) => key === 'core.hookspath')
  const path = moved && inHome(moved.value)
  if (path && moved?.isUsersOwn && isAbsolute(path)) return []
  const folder = resolve(repo.root, path || join(gitDir, 'hooks'))
  return listNames(folder)
    .filter((name) => /^[a-z\d-]+(\.exe)?$/i.test(name) && isRunnable(join(folder, name)))
    .filter((name) => !isOfGitLfs(join(folder, name)))
    .map((name) => relative(repo.root, join(folder, name)))
}

/** Messages and notes such as `FETCH_HEAD`, which git would write over any of the user's files. Another git may just remove one. */
const linksIn = (gitDir: string) =>
  listNames(gitDir)
    .filter(
      (name) =>
        /^[A-Z]+_[A-Z_]+$/.test(name) &&
        lstatSync(join(gitDir, name), { throwIfNoEntry: false })?.isSymbolicLink(),
    )
    .map((name) => `${name} → ${readlinkSync(join(gitDir, name))}`)

const inHome = (path: string) => path.replace(/^~(?=[\\/])/, () => homedir())

const isOfGitLfs = (hook: string) =>
  textOf(hook, 4096)
    ?.split(/\r?\n/)
    .every((line) => LFS_HOOK_LINE.test(line)) ?? false

async function innerRepositories(repo: Repo): Promise<string[]> {
  const listing = await repo.read(['ls-files', '--stage', '-z'], { maxStdoutMb: 256 })
  if (!listing.ok) throw new Error(failureText(listing))
  return entriesOf(listing.stdout)
    .filter((entry) => entry.startsWith('160000 '))
    .map((entry) => entry.slice(entry.indexOf('\t') + 1))
    .filter((path) => existsSync(join(repo.root, path, '.git')))
}
