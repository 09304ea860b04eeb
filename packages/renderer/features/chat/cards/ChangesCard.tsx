/** What the newest turn changed, block by block. The changes are on disk already. */
import './cards.css'
import type { ReviewHunk } from '@larkspan/core/diff/hunks.ts'
import { type ReviewFile, selectionKeys } from '@larkspan/core/git/review.ts'
import { ChevronRight, FileDiff, GitBranch } from 'lucide-react'
import { useState } from 'react'
import { DiffView } from '../../../base/diff/DiffView.tsx'
import { useText } from '../../../base/i18n/text.ts'
import { Button } from '../../../base/kit/Button.tsx'
import { IconButton } from '../../../base/kit/IconButton.tsx'
import { LinkButton } from '../../../base/kit/LinkButton.tsx'
import { baseName } from '../../editor/paths.ts'

interface ChangesCardProps {
  files: ReviewFile[]
  canUndo: boolean
  onRejectHunk(file: ReviewFile, hunk: ReviewHunk): Promise<void>
  onKeepAll(): void
  onOpenGit(): void
  onUndo(): void
}

export function ChangesCard(props: ChangesCardProps) {
  const { files, canUndo, onRejectHunk, onKeepAll, onOpenGit, onUndo } = props
  const t = useText()
  // One at a time: the next rejection must start from the file as this one leaves it.
  const [isBusy, setBusy] = useState(false)
  function reject(file: ReviewFile, hunk: ReviewHunk) {
    setBusy(true)
    void onRejectHunk(file, hunk).finally(() => setBusy(false))
  }
  return (
    <section className="changes" aria-label={t('ai.changes.title')} tabIndex={-1}>
      <header>
        <FileDiff />
        <span className="row__name">
          <b>{t('ai.changes.title')}</b>{' '}
          <small>{t('ai.changes.files', { n: files.length, m: files.flatMap(selectionKeys).length })}</small>
        </span>
        <IconButton size="sm" label={t('ai.changes.openGit')} icon={<GitBranch />} onClick={onOpenGit} />
      </header>
      {files.map((file) => (
        <ChangedFile
          key={file.absPath}
          file={file}
          startsOpen={files.length === 1}
          isBusy={isBusy}
          onReject={(hunk) => reject(file, hunk)}
        />
      ))}
      <div className="decision__buttons">
        <Button size="sm" variant="primary" onClick={onKeepAll}>
          {t('ai.changes.keepAll')}
        </Button>
        <Button size="sm" disabled={!canUndo} onClick={onUndo}>
          {t('ai.changes.undo')}
        </Button>
      </div>
    </section>
  )
}

interface ChangedFileProps {
  file: ReviewFile
  startsOpen: boolean
  isBusy: boolean
  onReject(hunk: ReviewHunk): void
}

function ChangedFile({ file, startsOpen, isBusy, onReject }: ChangedFileProps) {
  const t = useText()
  const [isOpen, setOpen] = useState(startsOpen)
  const { relPath, deleted, binary, hunks } = file
  const inContext = (hunk: ReviewHunk, lines: string[]) =>
    [...hunk.ctxBefore, ...lines, ...hunk.ctxAfter].join('\n')
  return (
    <>
      <button
        type="button"
        className="changes__file"
        title={relPath}
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      >
        <ChevronRight className="chevron" />
        <span className="row__name">{baseName(relPath)}</span>
        <small>{deleted ? t('ai.changes.deleted') : `+${file.addLines} / -${file.delLines}`}</small>
      </button>
      {isOpen && (binary || deleted) && (
        <small>{t(binary ? 'ai.changes.binary' : 'ai.changes.deleted')}</small>
      )}
      {isOpen &&
        hunks.map((hunk, index) => (
          <div key={hunk.id}>
            <header>
              <small className="row__name">
                {t('ai.changes.hunk', { n: index + 1 })} ·{' '}
                {`L${hunk.afterStart} · +${hunk.replaceLines.length} / -${hunk.locateLines.length}`}
              </small>
              <LinkButton disabled={isBusy} onClick={() => onReject(hunk)}>
                {t('ai.changes.rejectHunk')}
              </LinkButton>
            </header>
            <DiffView
              compact
              showHeader={false}
              maxHeight={120}
              path={relPath}
              beforeStart={hunk.beforeStart - hunk.ctxBefore.length}
              afterStart={hunk.afterStart - hunk.ctxBefore.length}
              before={inContext(hunk, hunk.locateLines)}
              after={inContext(hunk, hunk.replaceLines)}
            />
          </div>
        ))}
    </>
  )
}
