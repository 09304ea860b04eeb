import type { ReviewHunk } from '@larkspan/core/diff/hunks.ts'
import { type ReviewFile, selectionKeys } from '@larkspan/core/git/review.ts'
import { memo, useState } from 'react'
import { useText } from '../../../base/i18n/text.ts'
import { DiffLine } from '../../../base/kit/DiffLine.tsx'
import { LinkButton } from '../../../base/kit/LinkButton.tsx'
import { Note } from '../../../base/kit/Note.tsx'
import { PathLabel } from '../../../base/kit/PathLabel.tsx'
import { gitStore } from '../gitStore.ts'
import { setKept } from './reviewActions.ts'

const KIND_TEXTS = {
  add: 'git.review.kindAdd',
  del: 'git.review.kindDel',
  modify: 'git.review.kindModify',
} as const

export function ReviewFileCard({ file }: { file: ReviewFile }) {
  const t = useText()
  const [isExpanded, setExpanded] = useState(true)
  const busy = gitStore((state) => state.busy)
  const keys = selectionKeys(file)
  const kept = gitStore((state) => keys.filter((key) => !state.dropped.has(key)).length)
  const isAllKept = kept === keys.length
  const toggleName = t(isExpanded ? 'git.review.collapse' : 'git.review.expand')
  return (
    <div className="review-file">
      <div className="review-file__head">
        <button
          type="button"
          className="review-file__toggle"
          title={toggleName}
          aria-label={toggleName}
          aria-expanded={isExpanded}
          onClick={() => setExpanded(!isExpanded)}
        >
          {isExpanded ? '▾' : '▸'}
        </button>
        <PathLabel path={file.relPath} />
        <span className="review-file__counts">
          <span className="ui-tone--success">+{file.addLines}</span>
          <span className="ui-tone--error">−{file.delLines}</span>
        </span>
        <Note>{`${kept}/${keys.length}`}</Note>
        <LinkButton
          isQuiet
          className="ui-end"
          disabled={busy || keys.length === 0}
          onClick={() => setKept(keys, !isAllKept)}
        >
          {t(isAllKept ? 'git.review.selectNone' : 'git.review.selectAll')}
        </LinkButton>
      </div>
      {isExpanded && file.deleted && (
        <label className="ui-check-label">
          <input
            type="checkbox"
            className="ui-check"
            checked={isAllKept}
            onChange={() => setKept(keys, !isAllKept)}
          />
          <span className="ui-note">
            <span className="ui-tone--error">{t('git.review.deleted')}</span> {t('git.review.deletedTip')}
          </span>
        </label>
      )}
      {isExpanded && keys.length === 0 && (
        <Note>{t(file.binary ? 'git.review.binaryTip' : 'git.review.wholeFile')}</Note>
      )}
      {isExpanded && file.hunks.map((hunk) => <Hunk key={hunk.id} hunk={hunk} />)}
    </div>
  )
}

const Hunk = memo(function Hunk({ hunk }: { hunk: ReviewHunk }) {
  const t = useText()
  const isKept = gitStore((state) => !state.dropped.has(hunk.id))
  const heading = t(KIND_TEXTS[hunk.kind]) + t('git.review.originalLine', { n: hunk.beforeStart })
  const lines = [
    ...hunk.ctxBefore.map((text) => ({ text, kind: 'ctx' as const })),
    ...hunk.locateLines.map((text) => ({ text, kind: 'del' as const })),
    ...hunk.replaceLines.map((text) => ({ text, kind: 'add' as const })),
    ...hunk.ctxAfter.map((text) => ({ text, kind: 'ctx' as const })),
  ]
  return (
    <div className="review-hunk">
      <label title={t(isKept ? 'git.review.uncheckTip' : 'git.review.checkTip')}>
        <input
          type="checkbox"
          className="ui-check"
          aria-label={heading}
          checked={isKept}
          onChange={() => setKept([hunk.id], !isKept)}
        />
      </label>
      <div className="review-hunk__body">
        <Note>{heading}</Note>
        {[...lines.entries()].map(([place, line]) => (
          <DiffLine key={place} {...line} />
        ))}
      </div>
    </div>
  )
})
