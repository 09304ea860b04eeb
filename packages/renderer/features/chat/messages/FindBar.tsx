import { ChevronDown, ChevronUp, X } from 'lucide-react'
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { useText } from '../../../base/i18n/text.ts'
import { IconButton } from '../../../base/kit/IconButton.tsx'
import { Input } from '../../../base/kit/Input.tsx'
import { aiStore } from '../aiStore.ts'
import { summaryTextOf } from '../summaryTextOf.ts'
import { closeFind, findStore } from './findStore.ts'

/** Searches the texts of the messages; reasoning, steps and attachments are left out. */
export function FindBar({ onReveal }: { onReveal(messageId: string): void }) {
  const t = useText()
  const field = useRef<HTMLInputElement>(null)
  const requestCount = findStore((state) => state.requestCount)
  const [{ query, matches, current }, setSearch] = useState({
    query: '',
    matches: [] as string[],
    current: 0,
  })
  useEffect(() => {
    if (requestCount > 0) field.current?.select()
  }, [requestCount])

  function show(query: string, matches: string[], current: number) {
    setSearch({ query, matches, current })
    if (matches[current]) onReveal(matches[current])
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
    </search>
  )
}

function findMessageMatches(query: string): string[] {
  const words = query.trim().toLowerCase()
  if (words === '') return []
  return aiStore
    .getState()
    .chatMessages.flatMap(({ id, content }) =>
      summaryTextOf(content).toLowerCase().includes(words) ? id : [],
    )
}
