/** Whether the user's git can be used. Each executable is asked once, until the answers are forgotten. */
import { tmpdir } from 'node:os'
import type { GitProbe } from '@larkspan/core/git/repository.ts'
import { cutText } from '@larkspan/core/text/cutText.ts'
import { say } from '../../base/say.ts'
import { getExtra } from '../../base/settings/store.ts'
import { failureText, parseGitVersion } from '../gitOutput.ts'
import { runGit } from './runGit.ts'

/** The first start of a day may take a slow disk and a virus scanner long. */
const PROBE_TIMEOUT_MS = 30_000
/** The first git that can be told to read without taking the index's lock. */
const MIN_VERSION = [2, 15] as const

const probes = new Map<string, Promise<GitProbe>>()

/** Probes the git of the settings, or the one on the search path. */
export const detectGit = (): Promise<GitProbe> =>
  probes.getOrInsertComputed(getExtra('gitPath').trim() || 'git', askForVersion)

export const forgetGitProbe = (): void => probes.clear()

export function versionSatisfies(
  { major, minor }: { major: number; minor: number },
  [minMajor, minMinor]: readonly [number, number],
): boolean {
  return major > minMajor || (major === minMajor && minor >= minMinor)
}

export function probeText(probe: GitProbe): string {
  if (probe.ok) return `git ${probe.version}`
  if (probe.reason === 'not-found') return say('git.probe.notFound')
  return say(probe.reason === 'too-old' ? 'git.probe.tooOld' : 'git.probe.unavailable', {
    detail: probe.detail,
  })
}

async function askForVersion(path: string): Promise<GitProbe> {
  const run = await runGit(path, ['--version'], { cwd: tmpdir(), timeoutMs: PROBE_TIMEOUT_MS })
  if (!run.ok) return { ok: false, reason: 'not-found', detail: failureText(run) }
  const found = parseGitVersion(run.stdout)
  if (!found) {
    const detail = say('git.probe.badVersion', { out: cutText(run.stdout.trim(), 120) })
    return { ok: false, reason: 'failed', detail }
  }
  const version = `${found.major}.${found.minor}`
  if (versionSatisfies(found, MIN_VERSION)) return { ok: true, version, ...found, path }
  const detail = say('git.probe.tooOldDetail', { current: version, min: MIN_VERSION.join('.') })
  return { ok: false, reason: 'too-old', detail }
}
