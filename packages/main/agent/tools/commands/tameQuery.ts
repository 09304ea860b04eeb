/**
 * A command that only reads runs unasked, also in a folder that comes from a stranger. It is therefore kept from
 * starting a program that the folder has brought along, such as a `pip.py` or what `.git/config` names.
 */
import { randomUUID } from 'node:crypto'
import { devNull } from 'node:os'
import { foreignFilters, listFilters } from '../../../git/repo/lookSafely.ts'
import { requireRunner } from '../../../git/run/makeRunner.ts'
import { repoAt } from '../../../git/run/repoAt.ts'

export interface ShellRun {
  command: string
  env?: Record<string, string>
}

const NOTHING_FROM_HERE = {
  YARN_IGNORE_PATH: '1',
  // Where corepack stands in for pnpm and yarn, it would run the program whose address the project names.
  COREPACK_ENABLE_PROJECT_SPEC: '0',
  NoDefaultCurrentDirectoryInExePath: '1',
  // git fetches a missing object through whatever program the remote names.
  GIT_ALLOW_PROTOCOL: 'none',
  GIT_OPTIONAL_LOCKS: '0',
}

/** pnpm runs a file of the project, and may fetch the version of itself that the project wants from where it says. */
const PNPM_SETTINGS = {
  ...{ pnpm_config_ignore_pnpmfile: 'true', pnpm_config_offline: 'true', pnpm_config_pm_on_fail: 'ignore' },
  // The same for version 10 and older.
  ...{ npm_config_ignore_pnpmfile: 'true', npm_config_offline: 'true' },
  npm_config_manage_package_manager_versions: 'false',
}

/** npm would ask for a newer npm, at whatever address the project names, and show it any variable of the environment. */
const NPM_SETTINGS = { npm_config_update_notifier: 'false' }

/** What `-m pip` does, but for the look into this folder. Python has a setting for that only since 3.11. */
const PIP_FROM_ELSEWHERE = `-c "import sys; sys.path = [path for path in sys.path if path]; import runpy; runpy.run_module('pip', run_name='__main__')"`

const GIT_SETTINGS = {
  'core.fsmonitor': 'false',
  'core.hooksPath': devNull,
  'diff.submodule': 'short',
  'log.diffMerges': 'separate',
  'gpg.program': 'gpg',
  'gpg.openpgp.program': 'gpg',
  'gpg.x509.program': 'gpgsm',
  'gpg.ssh.program': 'ssh-keygen',
  // A Chinese file name would be a row of numbers.
  'core.quotePath': 'false',
}

/** Takes what `isQuery` accepts. Throws when the folder's git settings cannot be read. */
export async function tameQuery(command: string, cwd: string): Promise<ShellRun> {
  if (!/^git\s/i.test(command)) {
    const tame = tamePackageQuery(command)
    return { ...tame, env: { ...NOTHING_FROM_HERE, ...tame.env } }
  }
  const repo = repoAt(await requireRunner(), cwd)
  const filters = await listFilters(repo)
  if (filters.code < 0) throw new Error(filters.stderr)
  const foreign = await foreignFilters(repo, filters.stdout)
  const noFilters = foreign.flatMap((name) =>
    ['clean', 'process', 'required'].map((key) => [`filter.${name}.${key}`, '']),
  )
  const settings = [...Object.entries(GIT_SETTINGS), ...noFilters]
  const env: Record<string, string> = { ...NOTHING_FROM_HERE, GIT_CONFIG_COUNT: String(settings.length) }
  for (const [index, [key = '', value = '']] of settings.entries()) {
    env[`GIT_CONFIG_KEY_${index}`] = key
    env[`GIT_CONFIG_VALUE_${index}`] = value
  }
  return {
    // No setting does the same. `isQuery` accepts none of the options that would take these back.
    command: command
      .replace(/^git\s+(?:status|diff)(?!\S)/i, '$& --ignore-submodules=dirty')
      .replace(/^git\s+(?:diff|log|show|stash\s+list)(?!\S)/i, '$& --no-ext-diff --no-textconv'),
    env,
  }
}

/** Each program gets its own settings alone: newer ones warn of those that they do not know, and the model reads that. */
function tamePackageQuery(command: string): ShellRun {
  if (/^pnpm\s/i.test(command)) return { command, env: PNPM_SETTINGS }
  if (/^yarn\s/i.test(command))
    return {
      // yarn 2 and later would run a script of the project that is called "list"; they refuse this option of yarn 1.
      command: command.replace(/^yarn/i, '$& --no-default-rc'),
      // The settings name plugins. No project has a file of this name.
      env: { YARN_RC_FILENAME: `.${randomUUID()}` },
    }
  // This one asks in any case, and so does without the project's settings.
  if (/^npm\s+view\s/i.test(command)) return { command, env: { ...NPM_SETTINGS, npm_config_global: 'true' } }
  if (/^npm\s/i.test(command)) return { command, env: NPM_SETTINGS }
  return {
    command: command.replace(/^(python\s+)-m\s+pip(?!\S)/i, (_, python) => python + PIP_FROM_ELSEWHERE),
  }
}
