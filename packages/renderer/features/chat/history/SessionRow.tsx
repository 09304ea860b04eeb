import type { ChatSessionSummary } from '@larkspan/core/types/conversation.ts'
import { Download, Pencil, Trash2 } from 'lucide-react'
import { type KeyboardEvent, useState } from 'react'
import { bridge } from '../../../base/bridge.ts'
import { dateLocale, t, useText } from '../../../base/i18n/text.ts'
import { IconButton } from '../../../base/kit/IconButton.tsx'
import { Input } from '../../../base/kit/Input.tsx'
import { ignoreFailure } from '../../../base/kit/ignoreFailure.ts'
import { LinkButton } from '../../../base/kit/LinkButton.tsx'
import { Row } from '../../../base/kit/Row.tsx'
import { showToast } from '../../../base/kit/showToast.ts'
import { baseName } from '../../editor/paths.ts'
import { aiStore } from '../aiStore.ts'
import { renameSession } from '../sessions.ts'
import { deletedSessions, markDeleted, takeBackSession } from './deletedSessions.ts'
import { conversationExportFileName, exportConversationMarkdown } from './exportConversation.ts'

export function SessionRow({ session, onOpen }: { session: ChatSessionSummary; onOpen(id: string): void }) {
  const t = useText()
  const { id, title, timestamp, messageCount, projectPath } = session
  const isCurrent = aiStore((state) => state.currentSessionId === id)
  const isDeleted = deletedSessions(({ ids }) => ids.includes(id))
  const [isRenaming, setRenaming] = useState(false)

  async function rename(wish: string) {
    setRenaming(false)
    if (wish.trim() === '' || wish === title) return
    showToast(t((await renameSession(id, wish)) ? 'ai.history.renamed' : 'ai.history.renameFailed'))
  }

  /** Either key leaves the field, which is what ends the renaming. */
  function answerKey(event: KeyboardEvent<HTMLInputElement>) {
    if (event.nativeEvent.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return
    event.preventDefault()
    if (event.key === 'Escape') event.currentTarget.value = title
    event.currentTarget.parentElement?.focus()
  }

  const facts = [
    new Date(timestamp).toLocaleDateString(dateLocale()),
    t('ai.history.messages', { n: messageCount }),
    projectPath && baseName(projectPath),
  ]
  return (
    <div className="chat-history__session" aria-current={isCurrent} tabIndex={-1}>
      {isDeleted ? (
        <>
          <span className="row">
            <span className="row__name">
              {title || t('ai.history.untitled')}
              <small>{t('ai.history.deleted')}</small>
            </span>
          </span>
          <LinkButton onClick={() => takeBackSession(id)}>{t('menu.undo')}</LinkButton>
        </>
      ) : isRenaming ? (
        <Input
          autoFocus
          size="sm"
          defaultValue={title}
          placeholder={t('ai.history.renamePlaceholder')}
          ariaLabel={t('ai.history.renamePlaceholder')}
          onFocus={(event) => event.target.select()}
          onBlur={(event) => rename(event.target.value)}
          onKeyDown={answerKey}
        />
      ) : (
        <>
          <Row title={title} onClick={() => onOpen(id)}>
            {title || t('ai.history.untitled')}
            <small>{facts.filter(Boolean).join(' · ')}</small>
          </Row>
          <IconButton
            size="sm"
            label={t('ai.history.rename')}
            icon={<Pencil />}
            onClick={() => setRenaming(true)}
          />
          <IconButton
            size="sm"
            label={t('ai.history.export')}
            icon={<Download />}
            onClick={() => exportSession(session)}
          />
          <IconButton
            size="sm"
            label={t('ai.history.delete')}
            icon={<Trash2 />}
            onClick={() => markDeleted(id)}
          />
        </>
      )}
    </div>
  )
}

async function exportSession({ id, title }: ChatSessionSummary): Promise<void> {
  const { currentSessionId, chatMessages } = aiStore.getState()
  const messages =
    id === currentSessionId ? chatMessages : (await bridge.ai.loadSession(id).catch(ignoreFailure))?.messages
  if (!messages?.length) return showToast(t('ai.history.exportEmpty'))
  const saved = await bridge.file
    .saveText(conversationExportFileName(title), exportConversationMarkdown(title, messages))
    .catch(ignoreFailure)
  if (saved?.ok) showToast(t('ai.history.exported'))
  else if (!saved?.canceled) showToast(t('ai.history.exportFailed'))
}
