/** All that comes and goes between the messages and the composer, joined to the turn's store. */
import { useText } from '../../../base/i18n/text.ts'
import { useNow } from '../../../base/kit/useNow.ts'
import { uiStore } from '../../../base/state/uiStore.ts'
import { editorStore } from '../../editor/editorStore.ts'
import { baseName } from '../../editor/paths.ts'
import { useNeedsSignIn } from '../../modelAccess/requireModel.ts'
import { aiStore } from '../aiStore.ts'
import { ChatLine } from '../ChatLine.tsx'
import { workplaceStore } from '../followAgentFiles.ts'
import {
  allowToolForSession,
  answerQuestion,
  decidePlan,
  decideTool,
  updatePendingPlan,
} from '../turn/decisions.ts'
import { retryLastMessage } from '../turn/messageActions.ts'
import { dismissError } from '../turn/sendMessage.ts'
import { turnStore } from '../turn/turnStore.ts'
import { undoTurn } from '../turn/undoTurn.ts'
import { ApprovalCard } from './ApprovalCard.tsx'
import { ErrorCard } from './ErrorCard.tsx'
import { PlanCard } from './PlanCard.tsx'
import { PlanProgress } from './PlanProgress.tsx'
import { RewindDialog } from './RewindDialog.tsx'
import { UserQuestionCard } from './UserQuestionCard.tsx'

/**
 * Each card stands only while its field of the turn store is set, so a decision that clears the
 * field takes the card away too. The cards for decisions are keyed by `decisionId`: when one
 * request follows another directly, React mounts a new card instead of handing the old one's local
 * state to the new request.
 */
export function TurnCards() {
  const t = useText()
  const {
    progress,
    rewind,
    pendingPlan,
    pendingTool,
    pendingQuestion,
    error,
    retry,
    extension,
    queue,
    running,
  } = turnStore()
  const sessionId = aiStore((state) => state.currentSessionId)
  const needsSignIn = useNeedsSignIn()
  // Looks at the length alone, so the component renders again for this selector when undo becomes
  // possible or impossible, not for each turn pushed onto the stack.
  const canUndo = aiStore((state) => state.undoStack.length > 0)
  // The queue line needs a running turn or an error. With neither, `UndoNotices` counts the
  // waiting messages instead, so the two do not speak of the queue at once.
  return (
    <div className="chat__column turn-cards">
      {progress && <ChatLine isLive>{progress}</ChatLine>}
      {rewind && <RewindDialog key={rewind.target.id} request={rewind} />}
      <PlanProgress />
      {pendingPlan && (
        <PlanCard
          key={pendingPlan.decisionId}
          plan={pendingPlan}
          sessionId={sessionId}
          onDecide={decidePlan}
          onPlanUpdated={updatePendingPlan}
        />
      )}
      {pendingTool && (
        <ApprovalCard
          key={pendingTool.decisionId}
          pending={pendingTool}
          onDecide={decideTool}
          onAlwaysAllow={allowToolForSession}
        />
      )}
      {pendingQuestion && (
        <UserQuestionCard
          key={pendingQuestion.decisionId}
          decisionId={pendingQuestion.decisionId}
          questions={pendingQuestion.questions}
          onAnswer={answerQuestion}
        />
      )}
      {error && (
        <ErrorCard
          error={error}
          canUndo={canUndo}
          needsSignIn={needsSignIn}
          onRetry={retryLastMessage}
          onReview={() => uiStore.getState().setLeftPanelTab('git')}
          onUndo={() => undoTurn()}
          onDismiss={dismissError}
        />
      )}
      {running && <WorkplaceLine />}
      {retry && <RetryLine key={retry.at} {...retry} />}
      {extension && <ChatLine isLive>{t('ai.turn.extended', extension)}</ChatLine>}
      {queue.length > 0 && (running ?? error) && (
        <ChatLine isLive={running !== undefined}>
          {running ? t('ai.queue.queued') : t('ai.queue.held', { n: queue.length })}
        </ChatLine>
      )}
    </div>
  )
}

function WorkplaceLine() {
  const t = useText()
  const path = workplaceStore((state) => state.path)
  const openPath = editorStore((state) => state.project?.path)
  // Nothing to tell while no workplace is known or the agent works in the project that is open;
  // the line is for work that goes on elsewhere.
  if (!path || path === openPath) return null
  return (
    <ChatLine isLive title={path}>
      {t('ai.otherProject.working', { name: baseName(path) })}
    </ChatLine>
  )
}

function RetryLine({ count, max, at }: { count: number; max: number; at: number }) {
  const t = useText()
  // `at` is a moment in milliseconds. With 2,500 ms to go the line says 3, since `ceil` rounds up.
  // `max` holds it at 0 once the moment has passed and the retry has not yet cleared the line.
  const sec = Math.max(0, Math.ceil((at - useNow(1000)) / 1000))
  return <ChatLine isLive>{t('ai.retry.countdown', { sec, i: count, max })}</ChatLine>
}
