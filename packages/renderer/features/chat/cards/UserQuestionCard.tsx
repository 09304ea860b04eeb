/*
 * Puts the agent's questions on one card and hands back an answer for each of them. What is ticked
 * or typed goes straight to the `cardAnswers` store under the decision's id and comes back from
 * there as props, so the components keep no answers of their own and a card that is mounted again
 * finds them. Submit reads the same store values.
 */
import type { AskUserAnswer, AskUserQuestion } from '@larkspan/core/types/askUser.ts'
import { MessageCircleQuestion } from 'lucide-react'
import { useId } from 'react'
import { useText } from '../../../base/i18n/text.ts'
import { Button } from '../../../base/kit/Button.tsx'
import { useCardAnswers, writeOnCard } from './cardAnswers.ts'
import { DecisionCard } from './DecisionCard.tsx'

interface UserQuestionCardProps {
  decisionId: string
  questions: AskUserQuestion[]
  /** Without answers the choice is left to the agent. */
  onAnswer(answers?: AskUserAnswer[]): void
}

export function UserQuestionCard({ decisionId, questions, onAnswer }: UserQuestionCardProps) {
  const t = useText()
  const answers = useCardAnswers(decisionId)
  // Gives one entry for each question, in the order of the questions. One that was left alone
  // becomes an empty `selected` and no `other`; text of spaces alone is trimmed to nothing and
  // also counts as none.
  const submit = () =>
    onAnswer(
      questions.map((_, index) => ({
        selected: answers[index]?.selected ?? [],
        other: answers[index]?.other?.trim() || undefined,
      })),
    )
  return (
    <DecisionCard
      kind="question"
      icon={<MessageCircleQuestion />}
      title={t('ai.question.title')}
      footer={
        <div className="decision__buttons">
          <Button variant="outline" onClick={() => onAnswer()}>
            {t('ai.question.letAiDecide')}
          </Button>
          <Button variant="primary" onClick={submit}>
            {t('ai.question.submit')}
          </Button>
        </div>
      }
    >
      {questions.map((question, index) => (
        <Question
          // biome-ignore lint/suspicious/noArrayIndexKey: a card's questions never change
          key={index}
          {...question}
          answer={answers[index]}
          onChange={(answer) => writeOnCard(decisionId, answer, index)}
        />
      ))}
    </DecisionCard>
  )
}

/**
 * The default for `answer` covers a question that nobody has touched yet, whose place in the
 * stored array is missing.
 */
function Question({
  header,
  question,
  options,
  multiSelect,
  answer: { selected = [], other = '' } = {},
  onChange,
}: AskUserQuestion & { answer?: AskUserAnswer; onChange(answer: AskUserAnswer): void }) {
  const t = useText()
  // Radio buttons exclude each other by name, so each question needs its own; otherwise a choice
  // in one would untick another.
  const name = useId()
  function toggle(label: string) {
    // With checkboxes the clicked label flips and the others stay: from A, a click on C gives A
    // and C, and a second click on A leaves C. With radio buttons the right side is false, so the
    // clicked label alone remains. Filtering the options keeps their order, whatever the order of
    // the clicks.
    const isChosen = (each: string) => (each === label) !== (multiSelect === true && selected.includes(each))
    onChange({ other, selected: options.map((option) => option.label).filter(isChosen) })
  }
  return (
    <fieldset className="decision__options">
      <legend>
        {header && <b>{header}</b>} {question}
      </legend>
      {options.map(({ label, description }) => (
        <label key={label} className="ui-option-card">
          <input
            type={multiSelect ? 'checkbox' : 'radio'}
            name={name}
            checked={selected.includes(label)}
            onChange={() => toggle(label)}
          />
          <span>
            {label}
            {description && <small>{description}</small>}
          </span>
        </label>
      ))}
      <textarea
        className="ui-input"
        placeholder={t('ai.question.other')}
        aria-label={t('ai.question.other')}
        spellCheck={false}
        value={other}
        onChange={(event) => onChange({ selected, other: event.target.value })}
      />
    </fieldset>
  )
}
