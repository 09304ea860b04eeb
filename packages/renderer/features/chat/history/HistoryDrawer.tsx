/** The saved conversations, those of the open project first, and a search through their texts. */
import { focusAI } from '../columnStore.ts'
import './history.css'
import { X } from 'lucide-react'
import { useEffect, useState } from 'react'
import { t, useText } from '../../../base/i18n/text.ts'
import { IconButton } from '../../../base/kit/IconButton.tsx'
import { Input } from '../../../base/kit/Input.tsx'
import { RowsOnApproach } from '../../../base/kit/RowsOnApproach.tsx'
import { showToast } from '../../../base/kit/showToast.ts'
import { editorStore } from '../../editor/editorStore.ts'
import { aiStore } from '../aiStore.ts'
import { loadSession, loadSessions } from '../sessions.ts'
import { offerTakingBack } from './deletedSessions.ts'
import { SearchHits } from './SearchHits.tsx'
import { SessionRow } from './SessionRow.tsx'

/** As in `history.css`. */
const ROW_HEIGHT = 44

export function HistoryDrawer({ onClose }: { onClose(): void }) {
  const t = useText()
  const [query, setQuery] = useState('')
  const projectPath = editorStore((state) => state.project?.path)
  useEffect(offerTakingBack, [])

  function close() {
    onClose()
    focusAI()
  }
  async function open(id: string) {
    close()
    if (!(await loadSession(id))) showToast(t('ai.history.openFailed'))
  }

  return (
    <section
      className="chat__column chat-history"
      aria-label={t('ai.chrome.history')}
      onKeyDown={(event) => {
        if (event.key !== 'Escape' || event.defaultPrevented || event.nativeEvent.isComposing) return
        event.preventDefault()
        close()
      }}
    >
      <search>
        <Input
          autoFocus
          size="sm"
          placeholder={t('ai.history.searchPlaceholder')}
          ariaLabel={t('ai.history.searchPlaceholder')}
          value={query}
          onChange={(event) => setQuery(event.target.value)}
        />
        {query && (
          <IconButton size="sm" label={t('ai.chrome.clear')} icon={<X />} onClick={() => setQuery('')} />
        )}
      </search>
      <div className="chat-history__list">
        {query.trim() ? (
          <SearchHits query={query.trim()} projectPath={projectPath} onOpen={open} />
        ) : (
          <Sessions projectPath={projectPath} onOpen={open} />
        )}
      </div>
    </section>
  )
}

function Sessions({ projectPath, onOpen }: { projectPath?: string; onOpen(id: string): void }) {
  const t = useText()
  const sessions = aiStore((state) => state.sessions)
  const [isLoaded, setLoaded] = useState(false)
  const title = aiStore((state) => state.currentSessionTitle)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the conversation beside the list gets its title as it is first saved
  useEffect(() => void refreshSessions().then(() => setLoaded(true)), [title])
  if (sessions.length === 0) return <p>{isLoaded && t('ai.history.empty')}</p>

  const own = sessions.filter((session) => session.projectPath === projectPath)
  const others = sessions.filter((session) => session.projectPath !== projectPath)
  const draw = (list: typeof sessions) => (
    <RowsOnApproach items={list} rowHeight={ROW_HEIGHT} scroller=".chat-history__list">
      {(session) => <SessionRow key={session.id} session={session} onOpen={onOpen} />}
    </RowsOnApproach>
  )
  return (
    <>
      {own.length > 0 && <h3>{t('ai.history.currentProject')}</h3>}
      {draw(own)}
      {own.length > 0 && others.length > 0 && <h3>{t('ai.history.otherSessions')}</h3>}
      {draw(others)}
    </>
  )
}

async function refreshSessions(): Promise<void> {
  if (!(await loadSessions())) showToast(t('ai.history.loadFailed'))
}
