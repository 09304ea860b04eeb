/** The seam through which git's features ask a model: for a commit message, for the merge of a conflict. */
import type { ModelRef } from '@larkspan/core/git/repository.ts'
import type { Result } from '@larkspan/core/result.ts'

/** With a `modelRef` the vendor account answers and may report `credits`; without, the user's current provider. */
export type GitCompleter = (
  system: string,
  user: string,
  modelRef?: ModelRef,
) => Promise<Result<{ text: string; credits?: number }>>

let completer: GitCompleter | undefined

export function setGitCompleter(given: GitCompleter | undefined): void {
  completer = given
}

export const getGitCompleter = (): GitCompleter | undefined => completer
