import { join } from 'node:path'
import { detectProjectType } from '@larkspan/core/project/detectProjectType.ts'
import { listNames, statOf } from '@larkspan/system/lookAround.ts'
import { readDescriptor } from '../../workspace/project/descriptor.ts'
import { guessPlainRepo } from '../repo/guessPlainRepo.ts'
import type { GitRunner } from '../run/makeRunner.ts'
import { repoAt } from '../run/repoAt.ts'

const FOLDERS = ['build', '.tmp_build']

/**
 * The folders of what a compile makes, which a restore would else delete or make old. Anywhere but in a project for a
 * board they may hold sources, and so they may where the user's own repository tracks files in them.
 */
export async function compilerOutputOf(root: string, runner: GitRunner): Promise<string[]> {
  const type = readDescriptor(root)?.projectType ?? detectProjectType(listNames(root))
  if (type !== 'arduino' && type !== 'firmware') return []
  return (await tracksOutput(root, runner)) ? [] : FOLDERS
}

/** The last answer, which holds until the user's index is written. Starting git takes longer than this question. */
let lastAnswer: { indexKey: string; isTracked: boolean } | undefined

async function tracksOutput(root: string, runner: GitRunner): Promise<boolean> {
  const gitDir = guessPlainRepo(runner, root)?.gitDir
  const indexKey = gitDir && `${root}\n${statOf(join(gitDir, 'index'))?.mtimeMs}`
  if (indexKey && lastAnswer?.indexKey === indexKey) return lastAnswer.isTracked
  const isTracked = Boolean(await repoAt(runner, root).ask('ls-files', '--', ...FOLDERS))
  if (indexKey) lastAnswer = { indexKey, isTracked }
  return isTracked
}
