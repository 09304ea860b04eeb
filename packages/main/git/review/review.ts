/** The three steps of reviewing the agent's last turn. Refusals are thrown, worded for the user. */
import { existsSync } from 'node:fs'
import type { ReviewApplyResult, TurnReview } from '@larkspan/core/git/review.ts'
import { fileChangeTracker } from '@larkspan/engine/changes/FileChangeTracker.ts'
import { sendToPage } from '../../base/events.ts'
import { say } from '../../base/say.ts'
import { readFile } from '../../workspace/project/fileContent.ts'
import { absToRepoRel, samePath } from '../paths.ts'
import { findRepo } from '../repo/repoState.ts'
import { makeRunner } from '../run/makeRunner.ts'
import type { Repo } from '../run/repoAt.ts'
import { assertNotGitInternal, inWorkspace, repoRootTrusted } from '../trust.ts'
import { applyReviewSelection } from './applyReviewSelection.ts'
import { assertCurrentSelection, isStanding, lastTurnFiles } from './lastTurnFiles.ts'
import { takeBackHunks } from './takeBackHunks.ts'

/** Works without git and outside a repository too; the files then go by their full paths. */
export async function readReview(sessionId: string, dir?: string): Promise<TurnReview> {
  if (!sessionId) throw new Error(say('git.review.noSession'))
  const repoRoot = fileChangeTracker.getLastTurnChanges(sessionId) ? await trustedRootOf(dir) : null
  const userMessageId = fileChangeTracker.getLastTurnChanges(sessionId)?.userMessageId ?? ''
  return {
    userMessageId,
    repoRoot,
    files: lastTurnFiles(sessionId, namedFrom(repoRoot))
      .filter(isStanding)
      .map(({ view }) => view),
  }
}

/** Edits the file at once and stages nothing. */
export async function rejectHunks(sessionId: string, filePath: string, relPath: string, keepIds: string[]) {
  if (!sessionId || !filePath || !relPath) throw new Error('invalid request')
  const file = lastTurnFiles(sessionId, () => relPath).find(({ view }) => samePath(view.absPath, filePath))
  if (!file) throw new Error(say('git.review.nothingToApply'))
  assertNotGitInternal(inWorkspace(file.view.absPath))
  assertCurrentSelection([file], keepIds)
  const result = await takeBackHunks(sessionId, file, new Set(keepIds))
  if (result.applied === 0) throw new Error(result.skipped[0]?.reason ?? say('git.review.applyFailed'))
  // Without a source, so that a tab keeps what is typed in it and not yet saved. The file may be another project's.
  const path = file.view.absPath
  if (existsSync(path))
    sendToPage('ai:fileChanged', { path, content: await readFile(path), withoutTab: true })
  else sendToPage('ai:fileChanged', { path, content: '', deleted: true })
  return result
}

export async function applyAndStage(
  repo: Repo,
  sessionId: string,
  keepIds: string[],
): Promise<ReviewApplyResult> {
  const turn = fileChangeTracker.getLastTurnChanges(sessionId)
  const files = lastTurnFiles(sessionId, namedFrom(repo.root))
  const standing = files.filter(isStanding)
  if (!turn || standing.length === 0) throw new Error(say('git.review.nothingToApply'))
  assertCurrentSelection(files, keepIds)
  const result = await applyReviewSelection(repo, sessionId, standing, new Set(keepIds))
  // A change that could not be located still waits for the user.
  if (result.files.every(({ skipped }) => skipped.length === 0)) fileChangeTracker.markReviewed(turn)
  return result
}

async function trustedRootOf(dir: string | undefined): Promise<string | null> {
  const git = await makeRunner()
  if (!git.ok) return null
  const found = await findRepo(git.runner, inWorkspace(dir))
  return found.ok && (await repoRootTrusted(git.runner, found.repo.root)) ? found.repo.root : null
}

const namedFrom = (root: string | null) => (path: string) => (root && absToRepoRel(root, path)) || path
