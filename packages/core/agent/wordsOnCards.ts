import { isComment } from './isComment.ts'

/** Stands between a question and its answer. */
export const ANSWER_ARROW = ' → '

/** What the user has answered on the cards of a reply, or said in place of a yes or no. */
export const wordsOnCards = (
  workLog: readonly { type: string; tool?: string; status?: string; summary?: string }[] = [],
): string[] =>
  workLog.flatMap((step) =>
    isComment(step) || (step.tool === 'ask_user' && step.summary?.includes(ANSWER_ARROW))
      ? step.summary!
      : [],
  )
