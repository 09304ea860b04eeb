import { useFeedback, writeOnCard } from './cardAnswers.ts'

/** Two lines in which the user says what the agent should do differently. */
export function FeedbackBox({ hint, decisionId }: { hint: string; decisionId: string }) {
  return (
    <textarea
      className="ui-input decision__feedback"
      placeholder={hint}
      aria-label={hint}
      value={useFeedback(decisionId)}
      onChange={(event) => writeOnCard(decisionId, { other: event.target.value })}
    />
  )
}
