import { writeOnCard } from './cardAnswers.ts'

/** Two lines in which the user says what the agent should do differently. */
export function FeedbackBox({ hint, text, decisionId }: { hint: string; text: string; decisionId: string }) {
  return (
    <textarea
      className="ui-input decision__feedback"
      placeholder={hint}
      aria-label={hint}
      value={text}
      onChange={(event) => writeOnCard(decisionId, { other: event.target.value })}
    />
  )
}
