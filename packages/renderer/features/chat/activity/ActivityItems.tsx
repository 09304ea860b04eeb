/** The inside of an open activity block. */

import { isOpenStep } from '@larkspan/core/agent/applyTurnEvent.ts'
import { cutTextFromEnd } from '@larkspan/core/text/cutText.ts'
import { Brain, ChevronRight, Layers } from 'lucide-react'
import { Fragment, type ReactNode, useLayoutEffect, useRef } from 'react'
import { useText, useUiLanguage } from '../../../base/i18n/text.ts'
import { joinClasses } from '../../../base/kit/joinClasses.ts'
import { MarkdownView } from '../../../base/markdown/MarkdownView.tsx'
import { categorySummary } from './categorySummary.ts'
import { type ActivityItem, type GroupMember, groupActivity } from './groupActivity.ts'
import { isFailedStep, isLeftUndone } from './stepResult.ts'
import { ToolStepCard } from './ToolStepCard.tsx'

/** Of a thought that goes on, which is drawn anew with each piece. */
const MAX_THINKING_CHARS = 20_000
const NEAR_END_PX = 24

/** Kept by the block, so that a row stays open when a new step moves it into a group. */
interface View {
  working: boolean
  stalled: boolean
  /** How a group shows that the user has not touched. */
  groupsOpen: boolean
  choices: Record<string, boolean>
  choose(key: string, isOpen: boolean): void
}

export function ActivityItems({ items, view }: { items: ActivityItem[]; view: View }) {
  return items.map((item) => {
    const isNewest = view.working && item === items.at(-1)
    switch (item.kind) {
      case 'text':
        return (
          <div key={item.key} className="activity__text">
            <MarkdownView text={item.text} />
          </div>
        )
      case 'thought':
        return <ThinkingRow key={item.key} thought={item} isLive={isNewest} view={view} />
      case 'group':
        return <Group key={item.key} group={item} isNewest={isNewest} view={view} />
      default:
        return (
          <Fragment key={item.key}>
            <ToolStepCard step={item.step} />
            {item.subSteps.length > 0 && (
              <div className="activity__steps">
                <ActivityItems items={groupActivity(item.subSteps, '', { insideSubRun: true })} view={view} />
              </div>
            )}
          </Fragment>
        )
    }
  })
}

function Group({
  group,
  isNewest,
  view,
}: {
  group: { key: string; members: GroupMember[] }
  isNewest: boolean
  view: View
}) {
  const t = useText()
  const language = useUiLanguage()
  const { key, members } = group
  const steps = members.flatMap((member) => (member.kind === 'tool' ? member.step : []))
  const isRunning = steps.some(isOpenStep)
  const isWaiting = steps.some((step) => step.status === 'pending')
  const isAsking = steps.some((step) => step.tool === 'ask_user' && isOpenStep(step))
  const awaited = isWaiting ? 'ai.step.pending' : isAsking && 'ai.question.title'
  const failed = steps.filter(isFailedStep).length
  const denied = steps.filter((step) => step.status === 'denied').length
  // While a step waits, its card shows the same change.
  const isOpen = view.choices[key] ?? (view.groupsOpen && !isWaiting)
  const begun = steps.filter((step) => step.status !== 'denied' && !isLeftUndone(step))
  const isUndone = steps.length > 0 && begun.length === 0
  const summary = categorySummary(
    begun.map((step) => step.tool),
    isRunning,
    language,
  )
  return (
    <>
      <button
        type="button"
        className="activity__group"
        aria-expanded={isOpen}
        onClick={() => view.choose(key, !isOpen)}
      >
        <ChevronRight className="chevron" />
        <Layers className={isRunning && !awaited ? 'is-running' : undefined} />
        <span className={joinClasses('row__name', isRunning && !awaited && 'is-live')}>
          {awaited ? t(awaited) : isUndone ? t('ai.step.undone') : summary}
        </span>
        {failed > 0 && <small className="is-failed">{t('ai.activity.failedCount', { n: failed })}</small>}
        {denied > 0 && <small>{t('ai.activity.deniedCount', { n: denied })}</small>}
        {!isUndone && steps.some(isLeftUndone) && <small>{t('ai.step.undone')}</small>}
        {steps.some((step) => step.status === 'interrupted' && !isLeftUndone(step)) && (
          <small>{t('ai.step.interrupted')}</small>
        )}
      </button>
      {isOpen && (
        <GroupScrollBox follows={view.working}>
          {members.map((member) =>
            member.kind === 'tool' ? (
              <ToolStepCard key={member.key} step={member.step} />
            ) : (
              <ThinkingRow
                key={member.key}
                thought={member}
                isLive={isNewest && !isRunning && member === members.at(-1)}
                view={view}
              />
            ),
          )}
        </GroupScrollBox>
      )}
    </>
  )
}

/** Follows its newest step, unless the user has scrolled up. */
function GroupScrollBox({ follows, children }: { follows: boolean; children: ReactNode }) {
  const box = useRef<HTMLDivElement>(null)
  const isAtEnd = useRef(true)
  useLayoutEffect(() => {
    if (!follows) return
    // Once a frame: to ask for the height lays out the whole page, and the agent may take a hundred steps in a row.
    const frame = requestAnimationFrame(() => {
      if (isAtEnd.current && box.current) box.current.scrollTop = box.current.scrollHeight
    })
    return () => cancelAnimationFrame(frame)
  })
  return (
    <div
      ref={box}
      className="activity__steps activity__box"
      onScroll={({ currentTarget: { scrollHeight, scrollTop, clientHeight } }) => {
        isAtEnd.current = scrollHeight - scrollTop - clientHeight < NEAR_END_PX
      }}
    >
      {children}
    </div>
  )
}

function ThinkingRow({
  thought,
  isLive,
  view,
}: {
  thought: { key: string; text: string }
  isLive: boolean
  view: View
}) {
  const t = useText()
  const isOpen = view.choices[thought.key] ?? false
  const liveLabel = view.stalled ? 'ai.activity.thinkingStuckShort' : 'ai.activity.thinkingRowLive'
  return (
    <>
      <button
        type="button"
        className="step"
        aria-expanded={isOpen}
        onClick={() => view.choose(thought.key, !isOpen)}
      >
        <Brain className={isLive ? 'is-running' : undefined} />
        <span className="row__name">{t(isLive ? liveLabel : 'ai.activity.thinkingRow')}</span>
        <ChevronRight className="chevron" />
      </button>
      {isOpen && (
        <div className="activity__thought">
          {(isLive ? cutTextFromEnd(thought.text, MAX_THINKING_CHARS) : thought.text)
            .split('```')
            .map(drawThoughtPiece)}
        </div>
      )}
    </>
  )
}

/** Every second piece stood inside a fence, and begins with the name of its language. */
function drawThoughtPiece(piece: string, index: number) {
  if (index % 2 === 0) return piece.trim() && <p key={index}>{piece.trim()}</p>
  return (
    <pre key={index} className="chat-output">
      {piece.slice(piece.indexOf('\n') + 1)}
    </pre>
  )
}
