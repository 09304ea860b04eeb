/*
 * Shows up to three lines of chat: how many messages wait, what a rewind removed and what an undo
 * took back. The rewind comes from the AI store, the undo and the queue from the turn store, and
 * the buttons call the functions that restore or clear them. The words for files that could not be
 * taken back come from `describeFileResults.ts`, short in the line and by file in its title.
 */
import { useText } from '../../../base/i18n/text.ts'
import { LinkButton } from '../../../base/kit/LinkButton.tsx'
import { aiStore } from '../aiStore.ts'
import { ChatLine } from '../ChatLine.tsx'
import { clearRewindBarrier, restoreRewind } from '../turn/rewind.ts'
import { turnStore } from '../turn/turnStore.ts'
import { redoTurn } from '../turn/undoTurn.ts'
import { countFiles, describeLeftOvers, leftOversDetail } from './describeFileResults.ts'

/**
 * What a rewind or an undo has done, with the way back, and what waits because of it. They show over an empty chat too,
 * which either can leave.
 */
export function UndoNotices() {
  const t = useText()
  const rewound = aiStore((state) => state.rewindBarrier)
  const undone = turnStore((state) => state.undoNotice)
  // Zero during a turn or after an error, because `TurnCards` then has its own line for the queue.
  const waiting = turnStore(({ running, error, queue }) => ((running ?? error) ? 0 : queue.length))
  // Adds up every entry: a file listed twice with 3 and 4 lines gives 7 lines here, but one file
  // in `countFiles`.
  const undoneLines = undone?.reverted.reduce((sum, file) => sum + file.linesChanged, 0) ?? 0
  return (
    <>
      {waiting > 0 && <ChatLine>{t('ai.queue.waiting', { n: waiting })}</ChatLine>}
      {rewound && (
        <ChatLine
          title={leftOversDetail(rewound, t)}
          actions={
            <>
              <LinkButton onClick={restoreRewind}>{t('ai.rewind.restore')}</LinkButton>
              <LinkButton onClick={clearRewindBarrier}>{t('ai.rewind.close')}</LinkButton>
            </>
          }
        >
          {t('ai.rewind.barrier', { n: rewound.removedChat.length })}
          {rewound.reverted.length > 0 && t('ai.rewind.filesRestored', { n: countFiles(rewound.reverted) })}
          {describeLeftOvers(rewound, t)}
        </ChatLine>
      )}
      {undone && (
        <ChatLine
          title={leftOversDetail(undone, t)}
          actions={<LinkButton onClick={redoTurn}>{t('ai.undo.redo')}</LinkButton>}
        >
          {t('ai.undo.barrier', { n: countFiles(undone.reverted) })}
          {undoneLines > 0 && t('ai.undo.lines', { n: undoneLines })}
          {describeLeftOvers(undone, t)}
          {undone.ranCommands && t('ai.undo.commands')}
        </ChatLine>
      )}
    </>
  )
}
