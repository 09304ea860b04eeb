/** The multiple-choice questions that the agent asks the user, and their answers. */

export interface AskUserQuestion {
  question: string
  header?: string
  options: { label: string; description?: string }[]
  multiSelect?: true
}

export interface AskUserPayload {
  questions: AskUserQuestion[]
}

export interface AskUserAnswer {
  /** The labels of the chosen options. */
  selected?: string[]
  /** What the user typed besides. */
  other?: string
}

export interface AskUserAnswers {
  /** One for each question, in order; none when the user cancelled or did not answer in time. */
  answers?: (AskUserAnswer | null | undefined)[] | null
}
