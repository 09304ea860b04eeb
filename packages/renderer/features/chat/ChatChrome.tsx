import { ChevronDown, History, MessageSquarePlus, Redo2, Search, Undo2 } from 'lucide-react'
import { useState } from 'react'
import { useText } from '../../base/i18n/text.ts'
import { IconButton } from '../../base/kit/IconButton.tsx'
import { Menu } from '../../base/kit/Menu.tsx'
import { toolchainStore } from '../toolchain/toolchainStore.ts'
import { aiStore } from './aiStore.ts'
import { undoesByKey } from './chatKeys.ts'
import { openFind } from './messages/findStore.ts'
import { beginNewChat } from './sessions.ts'
import { redoTurn, undoTurn } from './turn/undoTurn.ts'

/** The buttons above the chat. */
export function ChatChrome({
  isHistoryOpen,
  onToggleHistory,
}: {
  isHistoryOpen: boolean
  onToggleHistory(): void
}) {
  const t = useText()
  const undoable = aiStore((state) => state.undoStack.at(-1)?.userMessageId)
  const redoable = aiStore((state) => state.redoStack.at(-1)?.userMessageId)
  const hasUndoKey = toolchainStore(undoesByKey)
  const hasMessages = aiStore((state) => state.chatMessages.length > 0)
  const [anchor, setAnchor] = useState<DOMRect>()
  const scopes = [
    { label: t('ai.chrome.undoBoth'), run: () => undoTurn('both') },
    { label: t('ai.chrome.undoCode'), run: () => undoTurn('code') },
    { label: t('ai.chrome.undoChat'), run: () => undoTurn('conversation') },
  ]
  return (
    <div className="chat-chrome">
      <IconButton
        size="sm"
        label={t('ai.chrome.undo')}
        title={hasUndoKey ? t('ai.chrome.undoByKey') : t('ai.chrome.undo')}
        icon={<Undo2 />}
        disabled={!undoable}
        data-works-on={undoable}
        onClick={() => undoTurn()}
      />
      <IconButton
        size="sm"
        label={t('ai.chrome.undoScope')}
        icon={<ChevronDown />}
        disabled={!undoable}
        aria-haspopup
        onClick={(event) => setAnchor(event.currentTarget.getBoundingClientRect())}
      />
      <IconButton
        size="sm"
        label={t('ai.chrome.redo')}
        icon={<Redo2 />}
        disabled={!redoable}
        data-works-on={redoable}
        onClick={redoTurn}
      />
      <IconButton
        size="sm"
        label={t('ai.chrome.newChat')}
        icon={<MessageSquarePlus />}
        onClick={beginNewChat}
      />
      <IconButton
        size="sm"
        label={t('ai.find.open')}
        icon={<Search />}
        disabled={!hasMessages}
        onClick={openFind}
      />
      <IconButton
        size="sm"
        label={t('ai.chrome.history')}
        icon={<History />}
        aria-pressed={isHistoryOpen}
        onClick={onToggleHistory}
      />
      {anchor && undoable && (
        <Menu
          at={{ x: anchor.left, y: anchor.bottom }}
          ariaLabel={t('ai.chrome.undoScope')}
          groups={[scopes]}
          onClose={() => setAnchor(undefined)}
        />
      )}
    </div>
  )
}
