import { detectProjectType } from '@larkspan/core/project/detectProjectType.ts'
import { listNames } from '@larkspan/system/lookAround.ts'
import { readDescriptor } from '../../workspace/project/descriptor.ts'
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
  return (await repoAt(runner, root).ask('ls-files', '--', ...FOLDERS)) ? [] : FOLDERS
}
