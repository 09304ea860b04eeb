/** A background run's conversation in the AI column, in place of the chat. Leaving it does not stop the run. */
import './agents.css'
import type { AppTextKey } from '@larkspan/core/i18n/appTexts.ts'
import { type AgentPendingDecision, isActive } from '@larkspan/core/unattended/agentRun.ts'
import { ArrowLeft, CircleStop } from 'lucide-react'
import type { KeyboardEvent } from 'react'
import { bridge } from '../../base/bridge.ts'
import { useText } from '../../base/i18n/text.ts'
import { Button } from '../../base/kit/Button.tsx'
import { IconButton } from '../../base/kit/IconButton.tsx'
import { LinkButton } from '../../base/kit/LinkButton.tsx'
import { Note } from '../../base/kit/Note.tsx'
import { useLastingState } from '../../base/kit/useKeptState.ts'
import { aiStore } from '../chat/aiStore.ts'
import { ApprovalCard } from '../chat/cards/ApprovalCard.tsx'
import { PlanCard } from '../chat/cards/PlanCard.tsx'
import { UserQuestionCard } from '../chat/cards/UserQuestionCard.tsx'
import { MessageList } from '../chat/messages/MessageList.tsx'
import { agentsStore, openPeek } from './agentsStore.ts'
import { isForegroundBusy } from './foregroundRun.ts'
import { runLook } from './looks.ts'
import { openConversation, showChat } from './openConversation.ts'
import { StatusBadge } from './StatusBadge.tsx'
import { granted, type RunView, useRun } from './useRun.ts'
import { useRunMessages } from './useRunMessages.ts'

interface SessionProps {
  sessionId: string
  view: RunView
}

export function AgentSessionPanel({ sessionId }: { sessionId: string }) {
  const t = useText()
  const view = useRun(sessionId)
  const { run } = view
  const messages = useRunMessages(sessionId, run?.state === 'working')
  const isChatBusy = agentsStore((state) => isForegroundBusy(state.currentRun))
  const isLive = run !== undefined && isActive(run)
  const title = run?.title || t('agents.panel.title')
  return (
    <div className="chat agent-session">
      <header>
        <IconButton size="sm" label={t('agents.panel.back')} icon={<ArrowLeft />} onClick={showChat} />
        <h2 className="ui-cut" title={title}>
          {title}
        </h2>
        {run && <StatusBadge look={runLook(run)} />}
        {isLive && (
          <IconButton
            size="sm"
            label={t('agents.attach.stop')}
            icon={<CircleStop />}
            disabled={view.isBusy}
            onClick={view.stop}
          />
        )}
      </header>
      <MessageList messages={messages} liveReplyId={isLive ? messages.at(-1)?.id : undefined} />
      <div className="chat__column turn-cards">
        {run?.pending && (
          <PendingCard key={run.pending.decisionId} pending={run.pending} sessionId={sessionId} view={view} />
        )}
      </div>
      <div className="chat__column ui-stack">
        {isChatBusy && <Note>{t('agents.panel.foregroundRunning')}</Note>}
        {run?.error && <p className="ui-notice ui-tone--warning">{run.error}</p>}
        <FollowUp sessionId={sessionId} view={view} />
      </div>
    </div>
  )
}

function PendingCard({
  pending,
  sessionId,
  view: { run, decide },
}: SessionProps & { pending: AgentPendingDecision }) {
  const onDecide = (action: string, feedback?: string) => decide({ action, feedback })
  if (pending.kind === 'tool') return <ApprovalCard pending={pending} onDecide={onDecide} />
  if (pending.kind === 'question')
    return <UserQuestionCard {...pending} onAnswer={(answers) => decide({ answers })} />
  const { planPayload, planText: plan, decisionId } = pending
  return (
    <PlanCard
      plan={{ ...planPayload, plan, decisionId }}
      sessionId={sessionId}
      endsWithPlan={run?.mode !== 'write'}
      onDecide={onDecide}
    />
  )
}

/** The box for a further message. While it is closed it says why, and offers the way on. */
function FollowUp({ sessionId, view }: SessionProps) {
  const t = useText()
  const [text, setText, dropText] = useLastingState(`follow-up ${sessionId}`, '')
  const isInChat = aiStore((state) => state.currentSessionId === sessionId)
  const obstacle = obstacleOf(view, isInChat)
  const canSend = !obstacle && !view.isBusy && text.trim() !== ''
  const send = () => view.act(() => granted(bridge.agents.send(sessionId, text)).then(dropText))

  function sendOnEnter(event: KeyboardEvent) {
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
    event.preventDefault()
    if (canSend) void send()
  }

  return (
    <>
      <textarea
        className="ui-input"
        rows={2}
        aria-label={t('agents.attach.placeholder')}
        placeholder={t(obstacle ?? 'agents.attach.placeholder')}
        disabled={obstacle !== undefined}
        value={text}
        onChange={(event) => setText(event.target.value)}
        onKeyDown={sendOnEnter}
      />
      <div className="ui-actions">
        {view.run?.state === 'review' && (
          <LinkButton onClick={() => openPeek(sessionId)}>{t('agents.panel.openPeek')}</LinkButton>
        )}
        {(view.isGone || view.canAttach === false) && (
          <LinkButton onClick={() => openConversation(sessionId)}>{t('agents.panel.history')}</LinkButton>
        )}
        {view.run && isActive(view.run) && <span className="ui-note">{t('agents.attach.closed')}</span>}
        <Button
          className="ui-end"
          size="sm"
          variant={canSend ? 'primary' : 'secondary'}
          loading={view.isBusy}
          disabled={!canSend}
          onClick={send}
        >
          {t('agents.attach.send')}
        </Button>
      </div>
    </>
  )
}

function obstacleOf({ run, canAttach, isGone }: RunView, isInChat: boolean): AppTextKey | undefined {
  if (isGone) return 'agents.peek.finished'
  if (!run) return 'agents.loading'
  if (!canAttach) return 'agents.attach.restart'
  if (isInChat) return 'agents.attach.foregroundSame'
  if (run.state === 'working') return 'agents.attach.working'
  if (run.state === 'review') return 'agents.attach.review'
  return run.state === 'needs_input' ? 'agents.attach.needInput' : undefined
}
