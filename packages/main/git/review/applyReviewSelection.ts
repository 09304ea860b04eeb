/** Makes the files of the last turn what the user has chosen, and stages what stays. */
import { lstatSync } from 'node:fs'
import { isAbsolute } from 'node:path'
import type { PathFailure } from '@larkspan/core/git/repository.ts'
import { type ReviewApplyResult, type ReviewFileOutcome, selectionKeys } from '@larkspan/core/git/review.ts'
import { errorText } from '@larkspan/core/result.ts'
import { fileChangeTracker } from '@larkspan/engine/changes/FileChangeTracker.ts'
import { writeStoredFile } from '@larkspan/system/writeStoredFile.ts'
import { say } from '../../base/say.ts'
import { announceRewritten } from '../announceRewritten.ts'
import { entriesOf } from '../gitOutput.ts'
import { lookSafely } from '../repo/lookSafely.ts'
import { stagePaths, unstagePaths } from '../repo/staging.ts'
import { literalPath, type Repo } from '../run/repoAt.ts'
import { assertNotGitInternal, inWorkspace } from '../trust.ts'
import type { TurnFile } from './lastTurnFiles.ts'
import { takeBackHunks } from './takeBackHunks.ts'

interface Outcome extends Partial<ReviewFileOutcome> {
  /** The file is as if the turn had neither made nor deleted it. */
  isUndone?: boolean
}

/** Throws, before it has touched any file, when one of them may not be written. */
export async function applyReviewSelection(
  repo: Repo,
  sessionId: string,
  files: TurnFile[],
  keep: ReadonlySet<string>,
): Promise<ReviewApplyResult> {
  for (const { view } of files) {
    assertNotGitInternal(view.relPath)
    inWorkspace(view.absPath)
  }
  const outcomes: ReviewFileOutcome[] = []
  const undone: TurnFile[] = []
  for (const file of files) {
    const { isUndone, ...outcome } = file.view.deleted
      ? applyToDeleted(sessionId, file, keep)
      : await applyToEdited(sessionId, file, keep)
    if (isUndone) undone.push(file)
    outcomes.push({ relPath: file.view.relPath, applied: 0, skipped: [], staged: false, ...outcome })
  }

  const failures = await stageKept(
    repo,
    files.filter((_, index) => outcomes[index]?.staged),
  )
  for (const { path, reason } of await unstageUndone(repo, undone)) failures.set(path, reason)
  const final = outcomes.map((outcome) => {
    const detail = failures.get(outcome.relPath)
    return detail ? { ...outcome, staged: false, note: say('git.review.stageFailed', { detail }) } : outcome
  })
  return {
    files: final,
    hasSkipped: final.some(({ staged, skipped, note }) => !staged && (note || skipped.length > 0)),
  }
}

async function applyToEdited(sessionId: string, file: TurnFile, keep: ReadonlySet<string>): Promise<Outcome> {
  try {
    const { applied, skipped, isUnmade } = await takeBackHunks(sessionId, file, keep)
    if (skipped.length > 0) return { skipped, note: say('git.review.hunksFailed') }
    if (applied === 0) return { staged: true, note: say('git.review.keptAll') }
    await announceRewritten([file.view.absPath])
    return { applied, staged: !isUnmade, isUndone: isUnmade }
  } catch (error) {
    return { note: errorText(error) }
  }
}

function applyToDeleted(sessionId: string, { view, original }: TurnFile, keep: ReadonlySet<string>): Outcome {
  // Whichever way the user has chosen, a file that has been made anew since is theirs.
  if (lstatSync(view.absPath, { throwIfNoEntry: false })) return { note: say('git.review.keepExisting') }
  if (selectionKeys(view).some((key) => keep.has(key)))
    return { staged: true, note: say('git.review.keepDeleted') }
  try {
    writeStoredFile(view.absPath, original ?? '')
    fileChangeTracker.updateLastTurnChangeAfter(sessionId, view.absPath, original)
    return { note: say('git.review.restored'), isUndone: true }
  } catch (error) {
    return { note: say('git.review.restoreFailed', { msg: errorText(error) }) }
  }
}

/** Answers the reason for each path that could not be staged. */
async function stageKept(repo: Repo, files: TurnFile[]): Promise<Map<string, string>> {
  const failures = new Map<string, string>()
  const paths: string[] = []
  for (const { relPath, deleted } of files.map(({ view }) => view)) {
    if (isAbsolute(relPath)) failures.set(relPath, say('git.err.fileOutsideRepo'))
    // The deletion of a file that git never knew is staged as it is.
    else if (!deleted || (await repo.ask('ls-files', '--', literalPath(relPath)))) paths.push(relPath)
  }
  for (const { path, reason } of await stagePaths(repo, paths)) failures.set(path, reason)
  return failures
}

/** What the user had staged of them before the review would else be in the next commit. */
async function unstageUndone(repo: Repo, files: TurnFile[]): Promise<PathFailure[]> {
  const undone = Object.groupBy(files, ({ view }) => (view.deleted ? 'D' : 'AM'))
  const paths: string[] = []
  for (const [kinds, group = []] of Object.entries(undone)) {
    const look = ['--cached', '--no-renames', '--name-only', '-z', `--diff-filter=${kinds}`]
    const staged = entriesOf((await lookSafely(repo, ['diff', ...look])).stdout)
    paths.push(...group.map(({ view }) => view.relPath).filter((path) => staged.includes(path)))
  }
  return unstagePaths(repo, paths)
}
