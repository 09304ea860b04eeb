/*
 * Draws one row of the inbox and decides, by the item's source, what opening and removing it mean.
 * A click on the title goes through openItem to the settings, the peek or the chat. The cross goes
 * through removeItem, which asks first and then deletes a saved conversation or archives a notice
 * or a background run. Rows of the scheduler that have a session carry a further link to it.
 */
import { X } from 'lucide-react'
import { bridge } from '../../../base/bridge.ts'
import { t, useText } from '../../../base/i18n/text.ts'
import { timeAgo } from '../../../base/i18n/timeAgo.ts'
import { askToConfirm } from '../../../base/kit/askToConfirm.ts'
import { IconButton } from '../../../base/kit/IconButton.tsx'
import { ignoreFailure } from '../../../base/kit/ignoreFailure.ts'
import { joinClasses } from '../../../base/kit/joinClasses.ts'
import { LinkButton } from '../../../base/kit/LinkButton.tsx'
import { showToast } from '../../../base/kit/showToast.ts'
import { uiStore } from '../../../base/state/uiStore.ts'
import { aiStore } from '../../chat/aiStore.ts'
import { columnStore } from '../../chat/columnStore.ts'
import { deleteSession, loadSessions } from '../../chat/sessions.ts'
import { openPeek } from '../agentsStore.ts'
import { openConversation } from '../openConversation.ts'
import { StatusBadge } from '../StatusBadge.tsx'
import type { AgentItem } from './buildAgentItems.ts'

export function AgentRow({ item, now }: { item: AgentItem; now: number }) {
  const t = useText()
  const { source, origin, detail, sessionId } = item
  const isInChat = aiStore((state) => state.currentSessionId === sessionId)
  // The test for a value comes first because a row without a session would otherwise match an
  // empty attachment, undefined being equal to undefined.
  const isAttached = columnStore(({ attached }) => !!attached && attached === sessionId)
  const title = item.title || t('agents.untitled')
  const when = source === 'current' ? t('agents.meta.current') : timeAgo(item.timestamp, now, t)
  // Only rows that are done can be removed, and not while their conversation is open in the chat
  // or attached to the column.
  return (
    <li className={joinClasses('agent-row', item.unread && 'is-unread')}>
      <button type="button" className="agent-row__title" title={title} onClick={() => openItem(item)}>
        {item.unread && <span className="ui-dot ui-tone--accent" />}
        <span className="ui-cut">{title}</span>
      </button>
      {item.group === 'done' && !isInChat && !isAttached && (
        <IconButton
          size="sm"
          label={t('agents.action.remove')}
          icon={<X />}
          onClick={() => removeItem(item, title)}
        />
      )}
      <span className="ui-note agent-row__meta">
        <span className="ui-cut" title={origin}>
          {origin}
        </span>
        <span>{origin && when ? ` · ${when}` : when}</span>
      </span>
      <div className="agent-row__state">
        <StatusBadge look={item} />
        {source === 'schedule' && sessionId && (
          <LinkButton isQuiet onClick={() => openConversation(sessionId)}>
            {t('agents.action.openSession')}
          </LinkButton>
        )}
        {detail && <span className="ui-note">{detail}</span>}
      </div>
    </li>
  )
}

/**
 * The source is tested first, so a notice leads to the settings even when it has a session, which
 * its own link opens. Current and saved conversations both end in the last branch.
 */
function openItem({ source, sessionId }: AgentItem): void {
  if (source === 'schedule' || !sessionId) uiStore.getState().openSettings('schedule')
  else if (source === 'background') openPeek(sessionId)
  else void openConversation(sessionId)
}

/**
 * An inboxId means a notice, and its absence a background run. The row of a running task has
 * neither id, but it belongs to the working group and so has no cross to get here.
 */
async function removeItem({ source, sessionId = '', inboxId }: AgentItem, title: string): Promise<void> {
  const confirm = (question: string) => askToConfirm(t('agents.action.remove'), question)
  if (source === 'session') {
    if (await confirm(t('agents.confirm.removeDone', { title }))) await deleteSession(sessionId)
  } else if (await confirm(t(inboxId ? 'agents.confirm.removeNotice' : 'agents.confirm.removeBackground'))) {
    const request = inboxId ? bridge.schedule.archiveInbox(inboxId) : bridge.agents.archive(sessionId)
    // A rejected call ends up without an ok answer and is told in the general words, while a
    // refusal shows its own error.
    const answer = await request.catch(ignoreFailure)
    if (!answer?.ok) showToast(answer?.error || t('agents.error.remove'))
    // Done after failure too. A saved conversation hidden behind a run or notice can take its own
    // row once that is gone, so the list should be fresh.
    await loadSessions()
  }
}
