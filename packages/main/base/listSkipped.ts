import { say } from './say.ts'

const MAX_NAMED = 3

/** The first of the files that were passed over, each with its reason, as one line. */
export function listSkipped(skipped: readonly { path: string; reason: string }[]): string {
  const named = skipped
    .slice(0, MAX_NAMED)
    .map(({ path, reason }) => say('common.labelled', { label: path, text: reason }))
  return named.join(say('common.clauseSeparator')) + (skipped.length > MAX_NAMED ? ' …' : '')
}
