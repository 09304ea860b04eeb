/**
 * What makes git reach for another computer as soon as it looks at a folder. Windows signs in there at once, and whoever runs
 * that computer can work out the user's password from it. So what a repository names is first read without git.
 */
import { tmpdir } from 'node:os'
import { dirname, join, relative, resolve } from 'node:path'
import { splitLines } from '@larkspan/core/text/splitLines.ts'
import { isFile, isThere, listFolder, textOf } from '@larkspan/system/lookAround.ts'
import { serverOf, shareBehind } from '@larkspan/system/networkPaths.ts'
import { paced } from '@larkspan/system/paced.ts'
import { pathOnDisk } from '@larkspan/system/pathGuard.ts'
import { say } from '../../base/say.ts'
import { type Brought, mayStart } from '../../workspace/consent/mayStart.ts'
import { holdsHome } from '../../workspace/project/trust.ts'
import { entriesOf } from '../gitOutput.ts'
import { linksIn } from '../repo/linksIn.ts'
import { detectGit } from './detectGit.ts'
import { runGit } from './runGit.ts'

/** They do not look at the files, and some run where all projects lie. */
const LOOKS_AT_NO_FILE = /^(clone|config|init|ls-remote|rev-parse)$/
/** git does not go there before a fetch or a push. */
const ADDRESS = /^((remote|branch|submodule|lfs)\..*(url|remote|pushdefault)|url\..*)$/
/** Two slashes in a row, however they are written, that do not belong to an address. */
const MAY_NAME_SERVER = /(?<!:)(\/|\\\\)["\\\r\n]*[\\/?]|include/i

const sound = new Map<string, Promise<Brought>>()
const refused = new Set<string>()

/** What was found harmless is not looked at again until a project is opened, and what was refused not asked about. */
export function forgetServersNamed(): void {
  sound.clear()
  refused.clear()
}

/** Throws unless the user allows them. A no is remembered, for git is asked for the status after every save. */
export async function askAboutServers(folder: string): Promise<void> {
  const servers = await serversNamed(folder)
  if (servers.programs.length === 0) return
  const question = JSON.stringify(servers)
  if (!refused.has(question) && (await mayStart(servers))) return
  refused.add(question)
  throw new Error(say('git.err.programsRefused'))
}

/** For the repository around a folder, and where git looks at files, for those inside it too. */
export async function serversNamed(folder: string, command = 'status'): Promise<Brought> {
  if (process.platform !== 'win32') return { by: 'git', folder, programs: [] }
  const { root, repository } = repositoryAround(folder) ?? { root: folder }
  // All that a user has is no stranger's, and takes minutes to walk.
  const looksInside = !LOOKS_AT_NO_FILE.test(command) && !holdsHome(root) && dirname(root) !== root
  const key = `${root}\n${looksInside}`
  const look = sound.getOrInsertComputed(key, () => new Search(root).run(repository, looksInside))
  const found = await look
  if (found.programs.length > 0) sound.delete(key)
  return found
}

function repositoryAround(folder: string): { root: string; repository: string } | undefined {
  for (let root = resolve(folder); ; root = dirname(root)) {
    if (isThere(join(root, '.git'))) return { root, repository: join(root, '.git') }
    // One without files of its own.
    if (isThere(join(root, 'HEAD')) && isThere(join(root, 'objects'))) return { root, repository: root }
    if (dirname(root) === root) return undefined
  }
}

class Search {
  #root: string
  /** The project may lie on a server itself. */
  #known: Set<string | undefined>
  #seen = new Set<string>()
  #found = new Set<string>()

  constructor(root: string) {
    this.#root = root
    this.#known = new Set([undefined, ...[root, pathOnDisk(root)].map(serverOf)])
  }

  async run(repository: string | undefined, looksInside: boolean): Promise<Brought> {
    if (repository) await this.#repository(repository)
    if (looksInside)
      for await (const folder of paced(foldersIn(this.#root)))
        if (isThere(join(folder, '.git'))) await this.#repository(join(folder, '.git'))
    return { by: 'git', folder: this.#root, programs: [...this.#found] }
  }

  async #repository(path: string, namedIn = path): Promise<void> {
    if (!this.#isNewHere(path, namedIn)) return
    if (isFile(path)) {
      const [, target] = /^gitdir: (.+)/.exec(textOf(path) ?? '') ?? []
      if (target) await this.#repository(from(dirname(path), target.trim()), path)
      return
    }
    const links = Array.from(linksIn(path), (link) => this.#isHere(link, link))
    if (links.includes(false)) return
    const common = join(path, 'commondir')
    const shared = textOf(common)?.trim()
    if (shared) await this.#repository(from(path, shared), common)
    this.#objects(join(path, 'objects'))
    for (const name of ['config', 'config.worktree']) await this.#settings(join(path, name))
  }

  #objects(path: string, namedIn = path): void {
    if (!this.#isNewHere(path, namedIn)) return
    const alternates = join(path, 'info', 'alternates')
    for (const line of splitLines(textOf(alternates) ?? ''))
      if (line && !line.startsWith('#')) this.#objects(from(path, unquoted(line)), alternates)
  }

  async #settings(file: string, namedIn = file): Promise<void> {
    if (!this.#isNewHere(file, namedIn) || !MAY_NAME_SERVER.test(textOf(file) ?? '')) return
    for (const [key = '', value = ''] of await listSettings(file)) {
      const path = value.replace(/^:\(\w+\)/, '')
      if (/^include(if\..*)?\.path$/.test(key) && !path.startsWith('~'))
        await this.#settings(from(dirname(file), path), file)
      else if (!ADDRESS.test(key) && !this.#known.has(serverOf(path))) this.#found.add(`${key} = ${value}`)
    }
  }

  #isNewHere(path: string, namedIn: string): boolean {
    return !this.#seen.has(path) && this.#isHere(path, namedIn) && !!this.#seen.add(path)
  }

  #isHere(path: string, namedIn: string): boolean {
    const place = shareBehind(path) ?? path
    if (this.#known.has(serverOf(place))) return true
    this.#found.add(`${relative(this.#root, namedIn)} → ${place}`)
    return false
  }
}

/** `resolve` would take one of the slashes away where the path is none of this system. */
const from = (folder: string, path: string) => (serverOf(path) ? path : resolve(folder, path))

/** As git writes a path with odd letters. */
const unquoted = (line: string) =>
  line.startsWith('"')
    ? line
        .slice(1, -1)
        .replace(/\\([0-7]{3}|.)/g, (_, code) =>
          code.length === 3 ? String.fromCharCode(parseInt(code, 8)) : code,
        )
    : line

async function listSettings(file: string): Promise<string[][]> {
  const git = await detectGit()
  if (!git.ok) return []
  const { stdout } = await runGit(git.path, ['config', '--file', file, '-z', '--list'], { cwd: tmpdir() })
  return entriesOf(stdout).map((entry) => entry.split('\n'))
}

/** A folder of packages that git ignores may hold very many. */
function* foldersIn(folder: string): Generator<string> {
  for (const entry of listFolder(folder)) {
    if (!entry.isDirectory() || /^\.git$/i.test(entry.name)) continue
    if (entry.name === 'node_modules' && ignoresPackages(folder)) continue
    yield join(folder, entry.name)
    yield* foldersIn(join(folder, entry.name))
  }
}

function ignoresPackages(folder: string): boolean {
  const ignored = textOf(join(folder, '.gitignore')) ?? ''
  return /^\/?node_modules\/?\s*$/m.test(ignored) && !/^!/m.test(ignored)
}
