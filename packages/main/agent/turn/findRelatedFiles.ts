/** The prompt's hint at the files that a request is about. It is only a hint: a busy index does not hold the turn up. */
import { withBudget } from '@larkspan/system/withBudget.ts'
import { buildRelatedFiles } from '../indexer/buildRelatedFiles.ts'

/** Counted from when all else is ready. */
const GRACE_MS = 40

/** A translation that has begun in time is waited for: it has a limit of its own. */
export async function findRelatedFiles(
  userText: string,
  projectPath: string,
  translate: (task: string) => Promise<string[]>,
  allElse: Promise<unknown>,
): Promise<string> {
  let [isTranslating, isLate] = [false, false]
  const block = buildRelatedFiles(userText, projectPath, {
    async translate(task) {
      isTranslating = true
      return isLate ? [] : translate(task)
    },
  })
  await allElse
  const found = await withBudget(block, GRACE_MS)
  isLate = true
  return found ?? (isTranslating ? block : '')
}
