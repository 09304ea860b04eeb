/**
 * The shadow repository: a git directory of our own whose working tree is the project's folder. The project may
 * be a repository, lie in one, or know nothing of git; its own `.git` is never touched.
 */
import { existsSync, mkdirSync, rmSync } from 'node:fs'
import { uptime } from 'node:os'
import { join } from 'node:path'
import { errorText } from '@larkspan/core/result.ts'
import { statOf } from '@larkspan/system/lookAround.ts'
import { writeStoredFile } from '@larkspan/system/writeStoredFile.ts'
import { say } from '../../base/say.ts'
import { type CompilerOutput, outputToLeaveOut, outputUnder } from '../compilerOutput.ts'
import { failureText } from '../gitOutput.ts'
import type { GitRunner } from '../run/makeRunner.ts'
import { type Repo, repoAt } from '../run/repoAt.ts'
import { GIT_TIMEOUT_MS } from '../run/runGit.ts'
import { checkpointDir } from './checkpointStore.ts'

const CONFIGURATION = {
  'core.autocrlf': 'false',
  'core.safecrlf': 'false',
  'core.fsmonitor': 'false',
  'gc.auto': '0',
  'gc.autoDetach': 'false',
  'maintenance.auto': 'false',
  'user.name': 'Pelorand',
  'user.email': 'checkpoints@pelorand.invalid',
}

const LAST_SETTING = 'core.hooksPath'

/** Wins over the project's `.gitattributes`: files are kept byte for byte, and no filter runs on them. */
const ATTRIBUTES = '* -text -ident !eol !filter !working-tree-encoding\n'

export interface Shadow extends Repo {
  gitDir: string
  /** No checkpoint holds it. */
  leftOut: CompilerOutput
}

/** Makes it at first use. The caller holds the folder's lock; a failure is thrown. */
export async function openShadow(runner: GitRunner, root: string): Promise<Shadow> {
  const gitDir = join(checkpointDir(root), 'repo.git')
  const shadow = { ...shadowOver(runner, gitDir, root), leftOut: await outputToLeaveOut(root, runner) }
  const marker = join(gitDir, 'shadow-version')
  // The last setting stands for all: it cannot be read when `HEAD` or any line of the configuration is damaged.
  const isSound = async () =>
    isUsedSinceStart(gitDir) || (await shadow.ask('config', '--local', LAST_SETTING))
  if (!existsSync(marker) || !(await isSound())) {
    await createShadow(shadow)
    writeStoredFile(marker, '1\n')
  }
  const attributes = join(gitDir, 'info', 'attributes')
  if (!existsSync(attributes)) writeStoredFile(attributes, ATTRIBUTES)
  writeStoredFile(join(gitDir, 'info', 'exclude'), shadow.leftOut.rules)
  removeDeadLock(join(gitDir, 'index.lock'))
  return shadow
}

export function shadowOver(runner: GitRunner, gitDir: string, workTree: string): Shadow {
  const gitOptions = [
    `--git-dir=${gitDir}`,
    `--work-tree=${workTree}`,
    // Given here too, since git passes it on when it looks into a repository inside the project.
    ...['-c', 'core.fsmonitor=false'],
    // Else git for Windows fails at a path of more than 260 characters.
    ...['-c', 'core.longpaths=true'],
    // It would take most of the time that a checkpoint of a large project needs.
    ...['-c', 'core.compression=0'],
  ]
  return { ...repoAt(runner, workTree, gitOptions), gitDir, leftOut: outputUnder('') }
}

/** Whether it has worked since the computer was started: a power cut can damage every file, and nothing else does. */
export const isUsedSinceStart = (gitDir: string): boolean =>
  (statOf(join(gitDir, 'index'))?.mtimeMs ?? 0) > Date.now() - uptime() * 1000

/** Around the objects and refs of an older one, when there are any. */
async function createShadow(shadow: Shadow): Promise<void> {
  try {
    mkdirSync(shadow.gitDir, { recursive: true })
    for (const name of ['HEAD', 'config']) rmSync(join(shadow.gitDir, name), { force: true })
  } catch (error) {
    throw new Error(say('git.checkpoint.mkdirFailed', { detail: errorText(error) }))
  }
  const init = await repoAt(shadow.runner, shadow.gitDir).write(
    ['init', '--bare', '--quiet', '--template=', shadow.gitDir],
    { extraEnv: { GIT_DEFAULT_HASH: 'sha1' } },
  )
  if (!init.ok) throw new Error(failureText(init, say('git.init.failed', { code: init.code })))
  const settings = { ...CONFIGURATION, [LAST_SETTING]: join(shadow.gitDir, 'no-hooks') }
  for (const [key, value] of Object.entries(settings)) {
    const run = await shadow.write(['config', '--local', key, value])
    if (!run.ok) throw new Error(failureText(run))
  }
}

/** A git that was killed leaves its lock, and every later snapshot would fail. */
function removeDeadLock(lock: string): void {
  const takenAt = statOf(lock)?.mtimeMs ?? Infinity
  if (takenAt < Math.max(performance.timeOrigin, Date.now() - GIT_TIMEOUT_MS)) rmSync(lock, { force: true })
}
