import type { HostingIssue } from '@larkspan/core/git/remote.ts'
import { useText } from '../../../base/i18n/text.ts'
import { Button } from '../../../base/kit/Button.tsx'
import { LinkButton } from '../../../base/kit/LinkButton.tsx'
import { Note } from '../../../base/kit/Note.tsx'
import { Row } from '../../../base/kit/Row.tsx'
import { RowsOnApproach } from '../../../base/kit/RowsOnApproach.tsx'
import { gitStore } from '../gitStore.ts'
import { appendFixesLine } from './appendFixesLine.ts'
import { RemoteField } from './RemoteForm.tsx'
import { createPr, editPr, loadIssues } from './remoteActions.ts'

/** `head` is the branch to merge; there is none while HEAD is detached. */
export function PullRequestForm({ head }: { head: string | null }) {
  const t = useText()
  const { base, title, body, draft } = gitStore((state) => state.pullRequest)
  const busy = gitStore((state) => state.remoteBusy)
  return (
    // No form: Enter after the title would publish a request that is half written.
    <div className="remote-form ui-stack">
      <Note>{head ? t('git.remote.pr.into', { head }) : t('git.remote.pr.detached')}</Note>
      <RemoteField name={t('git.remote.pr.base')} value={base} onChange={(base) => editPr({ base })} />
      <RemoteField name={t('git.remote.pr.title')} value={title} onChange={(title) => editPr({ title })} />
      <textarea
        className="ui-input"
        rows={3}
        spellCheck={false}
        placeholder={t('git.remote.pr.body')}
        aria-label={t('git.remote.pr.body')}
        value={body}
        onChange={(event) => editPr({ body: event.target.value })}
      />
      <label className="ui-check-label">
        <input
          type="checkbox"
          className="ui-check"
          checked={draft}
          onChange={() => editPr({ draft: !draft })}
        />
        {t('git.remote.pr.draft')}
      </label>
      <IssuePicker onPick={({ number }) => editPr({ body: appendFixesLine(body, number) })} />
      <div className="ui-actions">
        <Button
          variant="primary"
          size="sm"
          disabled={busy || !head || !title.trim() || !base.trim()}
          onClick={() => head && createPr(head)}
        >
          {t('git.remote.pr.create')}
        </Button>
        <Note>{t('git.remote.pr.needPush')}</Note>
      </div>
    </div>
  )
}

function IssuePicker({ onPick }: { onPick(issue: HostingIssue): void }) {
  const t = useText()
  const issues = gitStore((state) => state.issues)
  const busy = gitStore((state) => state.issuesBusy)
  const error = gitStore((state) => state.issuesError)
  return (
    <div>
      <LinkButton disabled={busy} onClick={loadIssues}>
        {t(busy ? 'git.remote.issues.loading' : 'git.remote.issues.load')}
      </LinkButton>
      {issues.length > 0 && <Note>{t('git.remote.issues.hint')}</Note>}
      <Note tone="warning">{error}</Note>
      <div className="remote-form__issues">
        <RowsOnApproach items={issues} rowHeight={24} scroller=".remote-form__issues">
          {(issue) => (
            <Row
              key={issue.number}
              title={issue.url}
              icon={<span className="ui-tone--muted">#{issue.number}</span>}
              onClick={() => onPick(issue)}
            >
              {issue.title}
            </Row>
          )}
        </RowsOnApproach>
      </div>
    </div>
  )
}
