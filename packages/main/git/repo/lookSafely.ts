/** Comparing the working tree with the repository, without running a program that the folder has chosen. */
import { fieldsOf } from '../gitOutput.ts'
import type { Repo } from '../run/repoAt.ts'
import type { GitRunResult } from '../run/runGit.ts'

const FILTER_PROGRAMS = '^filter\\..*\\.(clean|process)$'
const GIT_LFS = /^git-lfs (?:clean -- %f|filter-process(?: --skip)?)$/

/**
 * Runs a `status` or a `diff`. Both pass changed files through content filters, which the folder's own configuration
 * may name; those are switched off. So is the look into submodules, which have configurations of their own.
 */
export async function lookSafely(
  repo: Repo,
  [command, ...rest]: ['status' | 'diff', ...string[]],
): Promise<GitRunResult> {
  const noTools = command === 'diff' ? ['--no-ext-diff', '--no-textconv', '--no-color'] : []
  const filters = await repo.read(['config', '-z', ...scopeOption(repo), '--get-regexp', FILTER_PROGRAMS])
  if (filters.code < 0) return filters
  return repo.read([command, '--ignore-submodules=dirty', ...noTools, ...rest], {
    gitOptions: ['-c', 'diff.autoRefreshIndex=false', ...foreignFilters(filters.stdout).flatMap(switchOff)],
  })
}

/** An older git cannot say where a setting comes from; the user's own filters then count as foreign too. */
const scopeOption = (repo: Repo) => (repo.runner.isAtLeast(2, 26) ? ['--show-scope'] : [])

function foreignFilters(listing: string): string[] {
  const fields = fieldsOf(listing)
  return fields.flatMap((field, index) => {
    const [, name, program = ''] = field.match(/^filter\.([^\n]*)\.\w+\n(.*)$/s) ?? []
    const isUsersOwn = ['global', 'system'].includes(fields[index - 1] ?? '')
    return name === undefined || isUsersOwn || GIT_LFS.test(program) ? [] : name
  })
}

function switchOff(name: string): string[] {
  // `-c` would cut such a name at its "=", and leave the filter on.
  if (name.includes('=')) throw new Error(`filter.${name}: unsafe name in the repository's configuration`)
  return ['clean', 'process', 'required'].flatMap((key) => ['-c', `filter.${name}.${key}=`])
}
