import type { CheckpointPreview, CheckpointView } from '@larkspan/core/git/checkpoint.ts'
import { TriangleAlert } from 'lucide-react'
import type { SyntheticEvent } from 'react'
import { flushSync } from 'react-dom'
import { useText } from '../../../base/i18n/text.ts'
import { Button } from '../../../base/kit/Button.tsx'
import { LinkButton } from '../../../base/kit/LinkButton.tsx'
import { Note } from '../../../base/kit/Note.tsx'
import { PathLabel } from '../../../base/kit/PathLabel.tsx'
import { RowsOnApproach } from '../../../base/kit/RowsOnApproach.tsx'
import { aiStore } from '../../chat/aiStore.ts'
import { gitStore } from '../gitStore.ts'
import { previewLine } from './checkpointTexts.ts'
import { conversationCut } from './conversationCut.ts'
import { cancelRestore, confirmRestore } from './restoreActions.ts'

const VERBS = {
  delete: { text: 'git.checkpoint.verbDelete', tone: 'error' },
  restore: { text: 'git.checkpoint.verbRestore', tone: 'success' },
  overwrite: { text: 'git.checkpoint.verbOverwrite', tone: 'warning' },
} as const

/** It takes the place of the button that has opened it, for the eye and for the keyboard. */
function bringForward(frame: HTMLElement | null): void {
  frame?.focus({ preventScroll: true })
  frame?.scrollIntoView({ block: 'nearest' })
}

/** Gives the keyboard back to that button, which takes the preview's place again. */
function cancel({ currentTarget }: SyntheticEvent<HTMLElement>): void {
  const checkpoint = currentTarget.closest('.restore-preview')?.previousElementSibling
  flushSync(cancelRestore)
  checkpoint?.querySelector('button')?.focus()
}

/** The question before a restore. */
export function RestorePreview({ record, preview }: { record: CheckpointView; preview: CheckpointPreview }) {
  const t = useText()
  const busy = gitStore((state) => state.checkpointBusy)
  return (
    <section
      ref={bringForward}
      className="restore-preview ui-stack"
      aria-label={t('git.checkpoint.restore')}
      tabIndex={-1}
      onKeyDown={(event) => {
        if (event.key !== 'Escape' || busy) return
        event.preventDefault()
        cancel(event)
      }}
    >
      <span>{previewLine(preview, t)}</span>
      <ChatLine record={record} />
      <Note>{t('git.checkpoint.undoNote')}</Note>
      <div className="restore-preview__files">
        <RowsOnApproach items={preview.changes} rowHeight={20} scroller=".restore-preview__files">
          {({ path, kind }) => (
            <div key={path}>
              <span className={`ui-tone--${VERBS[kind].tone}`}>{t(VERBS[kind].text)}</span>
              <PathLabel path={path} />
            </div>
          )}
        </RowsOnApproach>
      </div>
      <div className="ui-actions">
        <Button variant="primary" size="sm" loading={busy} onClick={() => confirmRestore(record)}>
          {t('git.checkpoint.confirm')}
        </Button>
        <LinkButton isQuiet disabled={busy} onClick={cancel}>
          {t('git.checkpoint.cancel')}
        </LinkButton>
      </div>
    </section>
  )
}

function ChatLine({ record }: { record: CheckpointView }) {
  const t = useText()
  const messages = aiStore((state) => state.chatMessages)
  const sessionId = aiStore((state) => state.currentSessionId)
  const cut = conversationCut(messages, sessionId, record)
  if (!cut.ok)
    return (
      <Note tone="warning" icon={<TriangleAlert />}>
        {t(`git.checkpoint.${cut.reason}`)}
      </Note>
    )
  return (
    <Note>
      {t(cut.removed > 0 ? 'git.checkpoint.convRewind' : 'git.checkpoint.convNoChange', { n: cut.removed })}
    </Note>
  )
}
