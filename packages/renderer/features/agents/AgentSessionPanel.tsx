/** A background run's conversation in the AI column, in place of the chat. Leaving it does not stop the run. */
import './agents.css'
import type { AppTextKey } from '@larkspan/core/i18n/appTexts.ts'
import {
  type AgentPendingDecision,
  type AgentRunState,
  isActive,
} from '@larkspan/core/unattended/agentRun.ts'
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

/**
 * The view is handed down rather than fetched again, so the header, the card and the message box
 * act on the same run and share one isBusy.
 */
interface SessionProps {
  sessionId: string
  view: RunView
}

export function AgentSessionPanel({ sessionId }: { sessionId: string }) {
  const t = useText()
  const view = useRun(sessionId)
  const { run } = view
  // The flag is true only in the state "working", which is narrower than isLive below.
  const messages = useRunMessages(sessionId, run?.state === 'working')
  // Only the resulting boolean is selected, so other changes in the agents store do not redraw the
  // panel.
  const isChatBusy = agentsStore((state) => isForegroundBusy(state.currentRun))
  // Decides whether the stop button is there and whether the last message is passed to the list as
  // the live reply. Until the run is known it counts as not live.
  const isLive = run !== undefined && isActive(run)
  // An empty title falls back to the general one too, because of the ||.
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
      <MessageList messages={messages ?? []} liveReplyId={isLive ? messages?.at(-1)?.id : undefined}>
        {!messages?.length && <Note>{t(messages ? 'agents.attach.empty' : 'agents.loading')}</Note>}
      </MessageList>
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

/**
 * Picks the card by the kind of decision: "tool" and "question" have their own, and whatever is
 * left is treated as a plan. The panel keys this component by decisionId, so the next decision
 * gets a fresh card without anything typed into the last one.
 */
function PendingCard({
  pending,
  sessionId,
  view: { run, decide },
}: SessionProps & { pending: AgentPendingDecision }) {
  // Tool and plan cards answer with an action and perhaps a feedback text, while the question card
  // sends answers instead; both go through the same decide.
  const onDecide = (action: string, feedback?: string) => decide({ action, feedback })
  if (pending.kind === 'tool') return <ApprovalCard pending={pending} onDecide={onDecide} />
  if (pending.kind === 'question')
    return <UserQuestionCard {...pending} onAnswer={(answers) => decide({ answers })} />
  // planText is renamed to the plan that the card expects. It and decisionId are spread after
  // planPayload, so they win over keys of the same name. For the card, each mode other than
  // "write" ends with the plan, and so does a run that is not known yet.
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

/** The box for a further message. What has closed it for good stands above it, with the way on. */
function FollowUp({ sessionId, view }: SessionProps) {
  const t = useText()
  const { run, canAttach, isGone, isBusy } = view
  // The session id is part of the key, so a text begun for one run does not turn up in the box of
  // another.
  const [text, setText, dropText] = useLastingState(`follow-up ${sessionId}`, '')
  // While the chat has this same conversation open, the box here is closed and a notice says so.
  const isInChat = aiStore((state) => state.currentSessionId === sessionId)
  // The comparison with false is deliberate: as long as canAttach is undefined, the run must not
  // be reported as lost.
  const isLost = isGone || canAttach === false
  const isInReview = run?.state === 'review'
  const isOver = isLost || isInChat || isInReview
  // Gives the text for a box that is closed only for now. When it is closed for good there is
  // none, because a notice above explains it; without a run it says that things are loading.
  // Otherwise the state decides: "working" has an entry in PAUSES, and a state without one leaves
  // the box open.
  const pause = isOver ? undefined : run ? PAUSES[run.state] : 'agents.loading'
  const isClosed = isOver || pause !== undefined
  // Trimming serves the check alone, so blank text cannot be sent, but a message goes out with its
  // spaces as typed.
  const canSend = !isClosed && !isBusy && text.trim() !== ''
  // The text is dropped only after the promise from granted is fulfilled. If it rejects, the
  // message stays in the box and can be sent again.
  const send = () => view.act(() => granted(bridge.agents.send(sessionId, text)).then(dropText))

  function sendOnEnter(event: KeyboardEvent) {
    // Shift and Enter makes a new line. During composition, as with Japanese input, Enter confirms
    // the characters and must not send a half-written message.
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
    // Comes before the canSend check, so a plain Enter adds no line break even when nothing can be
    // sent.
    event.preventDefault()
    if (canSend) void send()
  }

  return (
    <>
      {isLost && (
        <p className="ui-notice">
          {t(isGone ? 'agents.peek.finished' : 'agents.attach.restart')}{' '}
          <LinkButton onClick={() => openConversation(sessionId)}>{t('agents.panel.history')}</LinkButton>
        </p>
      )}
      {isInReview && (
        <p className="ui-notice">
          {t('agents.attach.review')}{' '}
          <LinkButton onClick={() => openPeek(sessionId)}>{t('agents.panel.openPeek')}</LinkButton>
        </p>
      )}
      {isInChat && <p className="ui-notice">{t('agents.attach.foregroundSame')}</p>}
      <textarea
        className="ui-input"
        rows={2}
        aria-label={t('agents.attach.placeholder')}
        placeholder={isClosed ? pause && t(pause) : t('agents.attach.placeholder')}
        disabled={isClosed}
        value={text}
        onChange={(event) => setText(event.target.value)}
        onKeyDown={sendOnEnter}
      />
      <div className="ui-actions">
        {run && isActive(run) && <span className="ui-note">{t('agents.attach.closed')}</span>}
        <Button
          className="ui-end"
          size="sm"
          variant={canSend ? 'primary' : 'secondary'}
          loading={isBusy}
          disabled={!canSend}
          onClick={send}
        >
          {t('agents.attach.send')}
        </Button>
      </div>
    </>
  )
}

/** Why the box is closed for a while. */
const PAUSES: Partial<Record<AgentRunState, AppTextKey>> = {
  working: 'agents.attach.working',
  needs_input: 'agents.attach.needInput',
}
