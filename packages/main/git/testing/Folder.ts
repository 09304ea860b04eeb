/** For tests: a folder on which the real git works. */
import { execFileSync, spawnSync } from 'node:child_process'
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'

/** By relative path; `null` deletes. */
export type Files = Record<string, string | Uint8Array | null>

export class Folder {
  readonly root: string

  constructor(root: string, files: Files = {}) {
    this.root = root
    mkdirSync(root, { recursive: true })
    this.write(files)
  }

  path = (name: string): string => join(this.root, name)
  read = (name: string): string => readFileSync(this.path(name), 'utf8')

  write(files: Files): this {
    for (const [name, content] of Object.entries(files)) {
      if (content === null) {
        rmSync(this.path(name), { recursive: true })
      } else {
        mkdirSync(dirname(this.path(name)), { recursive: true })
        writeFileSync(this.path(name), content, { mode: String(content).startsWith('#!') ? 0o755 : 0o644 })
      }
    }
    return this
  }

  git = (...args: string[]): string =>
    execFileSync('git', ['-c', 'core.quotePath=false', ...args], {
      cwd: this.root,
      encoding: 'utf8',
      stdio: 'pipe',
    }).trimEnd()

  /** For a command that is meant to stop on a conflict. */
  gitStopping = (...args: string[]): void => void spawnSync('git', args, { cwd: this.root })

  init(): this {
    this.git('init', '-q')
    this.git('symbolic-ref', 'HEAD', 'refs/heads/main')
    return this.withIdentity()
  }

  withIdentity(): this {
    this.git('config', 'user.name', 'Ada')
    this.git('config', 'user.email', 'ada@example.com')
    return this
  }

  commit(files: Files = {}): this {
    this.write(files).git('add', '-A')
    this.git('commit', '-q', '-m', 'Work')
    return this
  }

  /** Leaves `theirs` on the branch "other", and each of `mine` as a commit of "main". */
  diverge(theirs: Files, ...mine: Files[]): this {
    this.git('checkout', '-q', '-b', 'other')
    this.commit(theirs).git('checkout', '-q', 'main')
    for (const files of mine) this.commit(files)
    return this
  }
}
