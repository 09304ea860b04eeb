import type { HostingIssue } from '@larkspan/core/git/remote.ts'
import { useState } from 'react'
import { useText } from '../../../base/i18n/text.ts'
import { Button } from '../../../base/kit/Button.tsx'
import { LinkButton } from '../../../base/kit/LinkButton.tsx'
import { Note } from '../../../base/kit/Note.tsx'
import { Row } from '../../../base/kit/Row.tsx'
import { gitStore } from '../gitStore.ts'
import { appendFixesLine } from './appendFixesLine.ts'
import { RemoteField } from './RemoteForm.tsx'
import { createPr, loadIssues } from './remoteActions.ts'

/** `head` is the branch to merge; there is none while HEAD is detached. */
export function PullRequestForm({ head }: { head: string | null }) {
  const t = useText()
  const [base, setBase] = useState('main')
  const [title, setTitle] = useState('')
  const [body, setBody] = useState('')
  const [draft, setDraft] = useState(false)
  const busy = gitStore((state) => state.remoteBusy)

  async function create() {
    if (!head || !(await createPr({ title, body, base, head, draft }))) return
    setTitle('')
    setBody('')
  }

  return (
    // No form: Enter after the title would publish a request that is half written.
    <div className="remote-form ui-stack">
      <Note>{head ? t('git.remote.pr.into', { head }) : t('git.remote.pr.detached')}</Note>
      <RemoteField name={t('git.remote.pr.base')} value={base} onChange={setBase} />
      <RemoteField name={t('git.remote.pr.title')} value={title} onChange={setTitle} />
      <textarea
        className="ui-input"
        rows={3}
        spellCheck={false}
        placeholder={t('git.remote.pr.body')}
        aria-label={t('git.remote.pr.body')}
        value={body}
        onChange={(event) => setBody(event.target.value)}
      />
      <label className="ui-check-label">
        <input type="checkbox" className="ui-check" checked={draft} onChange={() => setDraft(!draft)} />
        {t('git.remote.pr.draft')}
      </label>
      <IssuePicker onPick={({ number }) => setBody(appendFixesLine(body, number))} />
      <div className="ui-actions">
        <Button
          variant="primary"
          size="sm"
          disabled={busy || !head || !title.trim() || !base.trim()}
          onClick={create}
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
        {issues.map((issue) => (
          <Row
            key={issue.number}
            title={issue.url}
            icon={<span className="ui-tone--muted">#{issue.number}</span>}
            onClick={() => onPick(issue)}
          >
            {issue.title}
          </Row>
        ))}
      </div>
    </div>
  )
}
