import { approvedPlansOf } from '@larkspan/core/agent/approvedPlans.ts'
import { wordsOnCards } from '@larkspan/core/agent/wordsOnCards.ts'
import { ChevronDown, ChevronUp, X } from 'lucide-react'
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { useText } from '../../../base/i18n/text.ts'
import { IconButton } from '../../../base/kit/IconButton.tsx'
import { Input } from '../../../base/kit/Input.tsx'
import { Note } from '../../../base/kit/Note.tsx'
import { aiStore } from '../aiStore.ts'
import { summaryTextOf } from '../summaryTextOf.ts'
import { closeFind, findStore } from './findStore.ts'

interface Match {
  id: string
  /** The lines that were found on the cards of a reply, which does not show them itself. */
  onCards?: string
}

/** Searches what the two have said and agreed on; reasoning, the agent's steps and attachments are left out. */
export function FindBar({ onReveal }: { onReveal(messageId: string): void }) {
  const t = useText()
  const field = useRef<HTMLInputElement>(null)
  const requestCount = findStore((state) => state.requestCount)
  const [{ query, matches, current }, setSearch] = useState({
    query: '',
    matches: [] as Match[],
    current: 0,
  })
  useEffect(() => {
    if (requestCount > 0) field.current?.select()
  }, [requestCount])

  function show(query: string, matches: Match[], current: number) {
    setSearch({ query, matches, current })
    if (matches[current]) onReveal(matches[current].id)
  }
  const step = (by: number) =>
    matches.length > 0 && show(query, matches, (current + by + matches.length) % matches.length)

  function answerKey(event: KeyboardEvent) {
    if (event.nativeEvent.isComposing || (event.key !== 'Escape' && event.key !== 'Enter')) return
    event.preventDefault()
    if (event.key === 'Escape') closeFind()
    else step(event.shiftKey ? -1 : 1)
  }

  return (
    <search className="chat__column find-bar">
      <Input
        ref={field}
        size="sm"
        placeholder={t('ai.find.placeholder')}
        ariaLabel={t('ai.find.placeholder')}
        value={query}
        onChange={({ target }) => show(target.value, findMessageMatches(target.value), 0)}
        onKeyDown={answerKey}
      />
      <output>
        {query && (matches.length > 0 ? `${current + 1}/${matches.length}` : t('ai.find.none'))}
      </output>
      <IconButton
        size="sm"
        label={t('ai.find.prev')}
        icon={<ChevronUp />}
        disabled={matches.length === 0}
        onClick={() => step(-1)}
      />
      <IconButton
        size="sm"
        label={t('ai.find.next')}
        icon={<ChevronDown />}
        disabled={matches.length === 0}
        onClick={() => step(1)}
      />
      <IconButton size="sm" label={t('ai.find.close')} icon={<X />} onClick={closeFind} />
      <Note>{matches[current]?.onCards}</Note>
    </search>
  )
}

function findMessageMatches(query: string): Match[] {
  const words = query.trim().toLowerCase()
  if (words === '') return []
  const holdsWords = (text: string) => text.toLowerCase().includes(words)
  const { chatMessages } = aiStore.getState()
  const plans = approvedPlansOf(chatMessages)
  return chatMessages.flatMap(({ id, content, workLog }, index) => {
    if (holdsWords(summaryTextOf(content))) return { id }
    const found = [...wordsOnCards(workLog), plans[index]!].join('\n').split('\n').filter(holdsWords)
    return found.length > 0 ? { id, onCards: found.join('\n') } : []
  })
}
