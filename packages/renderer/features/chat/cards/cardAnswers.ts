/**
 * What the user has ticked and written on the agent's cards, by the ids of their decisions. It outlasts a look at another
 * conversation; `keepMessages.ts` takes what a card has not sent into the composer.
 */
import type { AskUserAnswer } from '@larkspan/core/types/askUser.ts'
import { makeStore } from '../../../base/kit/makeStore.ts'

export const cardAnswers = makeStore<Record<string, AskUserAnswer[]>>(() => ({}))

const NONE: AskUserAnswer[] = []

/** One for each question, as far as there is one. */
export const useCardAnswers = (decisionId: string): AskUserAnswer[] =>
  cardAnswers((state) => state[decisionId] ?? NONE)

/** What the user has to say on a card that asks only one thing. */
export const useFeedback = (decisionId: string): string => useCardAnswers(decisionId)[0]?.other ?? ''

export function writeOnCard(decisionId: string, answer: AskUserAnswer, question = 0): void {
  cardAnswers.setState(({ [decisionId]: before }) => ({
    [decisionId]: Object.assign([...(before ?? NONE)], { [question]: answer }),
  }))
}

export function forgetCard(decisionId: string): void {
  cardAnswers.setState(({ [decisionId]: _forgotten, ...others }) => others, true)
}

/** Questions before the one that was answered have no answer yet. */
export const writtenOn = (decisionId: string): string[] =>
  (cardAnswers.getState()[decisionId] ?? NONE).filter(Boolean).flatMap(({ other }) => other?.trim() || [])
