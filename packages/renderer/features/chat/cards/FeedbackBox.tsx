/** Two lines in which the user says what the agent should do differently. */
export function FeedbackBox({
  hint,
  text,
  onChange,
}: {
  hint: string
  text: string
  onChange(text: string): void
}) {
  return (
    <textarea
      className="ui-input decision__feedback"
      placeholder={hint}
      aria-label={hint}
      value={text}
      onChange={(event) => onChange(event.target.value)}
    />
  )
}
