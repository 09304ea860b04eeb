/** A runner that is bound to one working tree. */
import type { GitRunner } from './makeRunner.ts'
import type { GitRunOptions, GitRunResult } from './runGit.ts'

export type RepoRunOptions = Omit<GitRunOptions, 'cwd' | 'readOnly'>

export interface Repo {
  root: string
  runner: GitRunner
  read(args: readonly string[], options?: RepoRunOptions): Promise<GitRunResult>
  /** For what changes the repository or talks to a remote. The caller holds the lock. */
  write(args: readonly string[], options?: RepoRunOptions): Promise<GitRunResult>
  /** The one line that a query prints; nothing when it fails, whatever it has printed then. */
  ask(...args: string[]): Promise<string | null>
}

/** `gitOptions` stand before every subcommand. */
export function repoAt(runner: GitRunner, root: string, gitOptions: readonly string[] = []): Repo {
  const run = (readOnly: boolean, args: readonly string[], options?: RepoRunOptions) =>
    runner.run(args, {
      ...options,
      cwd: root,
      readOnly,
      gitOptions: [...gitOptions, ...(options?.gitOptions ?? [])],
    })
  return {
    root,
    runner,
    read: (args, options) => run(true, args, options),
    write: (args, options) => run(false, args, options),
    async ask(...args) {
      const { ok, stdout } = await run(true, args)
      return (ok && stdout.replace(/\r?\n$/, '')) || null
    },
  }
}

export const headCommit = (repo: Repo): Promise<string | null> =>
  repo.ask('rev-parse', '--verify', '-q', 'HEAD')

/** A path from the top level that git takes as it stands: as a pattern, `a[1].txt` would mean `a1.txt` too. */
export const literalPath = (path: string): string => `:(top,literal)${path}`
