import { mkdir, rm, writeFile } from 'node:fs/promises'
import { dirname, join, posix } from 'node:path'
import { makeTempFolder } from '@larkspan/system/tempFolders.ts'
import { say } from '../../base/say.ts'
import { entriesOf, failureText } from '../gitOutput.ts'
import type { GitRunResult } from '../run/runGit.ts'
import { type Shadow, shadowOver } from './openShadow.ts'

/** Those of the paths that the checkpoint's own `.gitignore` files cover, whatever the project's say now. */
export async function ignoredAtCheckpoint(shadow: Shadow, tree: string, paths: string[]): Promise<string[]> {
  if (paths.length === 0) return []
  const listing = succeeded(await shadow.read(['ls-tree', '-r', '--name-only', '-z', tree]))
  const ruleFiles = entriesOf(listing.stdout).filter((path) => posix.basename(path) === '.gitignore')
  if (ruleFiles.length === 0) return []

  // git reads such rules only from a working tree, so they get one of their own.
  const folder = await makeTempFolder('pelorand-rules')
  try {
    for (const path of ruleFiles) {
      const rules = succeeded(await shadow.read(['cat-file', 'blob', `${tree}:${path}`]))
      await mkdir(dirname(join(folder, path)), { recursive: true })
      await writeFile(join(folder, path), rules.stdoutBytes)
    }
    // "./" keeps a name that begins with a colon from being read as an option of the path.
    const input = paths.map((path) => `./${path}\0`).join('')
    const rulesOnly = shadowOver(shadow.runner, shadow.gitDir, folder)
    const run = await rulesOnly.read(['check-ignore', '--no-index', '-z', '--stdin'], { input })
    const foundNone = run.code === 1
    return foundNone ? [] : entriesOf(succeeded(run).stdout).map((path) => path.slice(2))
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}

function succeeded(run: GitRunResult): GitRunResult {
  if (!run.ok) throw new Error(say('git.checkpoint.diffFailed', { detail: failureText(run) }))
  return run
}
