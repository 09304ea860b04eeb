import type { AskUserAnswer, AskUserQuestion } from '@larkspan/core/types/askUser.ts'
import { MessageCircleQuestion } from 'lucide-react'
import { useId, useState } from 'react'
import { useText } from '../../../base/i18n/text.ts'
import { Button } from '../../../base/kit/Button.tsx'
import { Input } from '../../../base/kit/Input.tsx'
import { DecisionCard } from './DecisionCard.tsx'

const MAX_OTHER_CHARS = 200

interface Choice {
  selected: string[]
  other: string
}

interface UserQuestionCardProps {
  questions: AskUserQuestion[]
  /** Without answers the choice is left to the agent. */
  onAnswer(answers?: AskUserAnswer[]): void
}

export function UserQuestionCard({ questions, onAnswer }: UserQuestionCardProps) {
  const t = useText()
  const [choices, setChoices] = useState(() => questions.map((): Choice => ({ selected: [], other: '' })))
  const submit = () =>
    onAnswer(choices.map(({ selected, other }) => ({ selected, other: other.trim() || undefined })))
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
          choice={choices[index]!}
          onChange={(choice) => setChoices(choices.with(index, choice))}
        />
      ))}
    </DecisionCard>
  )
}

function Question({
  header,
  question,
  options,
  multiSelect,
  choice,
  onChange,
}: AskUserQuestion & { choice: Choice; onChange(choice: Choice): void }) {
  const t = useText()
  const name = useId()
  function toggle(label: string) {
    const isChosen = (other: string) =>
      (other === label) !== (multiSelect === true && choice.selected.includes(other))
    onChange({ ...choice, selected: options.map((option) => option.label).filter(isChosen) })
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
            checked={choice.selected.includes(label)}
            onChange={() => toggle(label)}
          />
          <span>
            {label}
            {description && <small>{description}</small>}
          </span>
        </label>
      ))}
      <Input
        size="sm"
        maxLength={MAX_OTHER_CHARS}
        placeholder={t('ai.question.other')}
        ariaLabel={t('ai.question.other')}
        value={choice.other}
        onChange={(event) => onChange({ ...choice, other: event.target.value })}
      />
    </fieldset>
  )
}
