import { useState } from 'react'
import { useText } from '../../../base/i18n/text.ts'
import { Button } from '../../../base/kit/Button.tsx'
import { Note } from '../../../base/kit/Note.tsx'
import { gitStore } from '../gitStore.ts'
import { RemoteField, RemoteForm } from './RemoteForm.tsx'
import { connectAccount } from './remoteActions.ts'

export function ConnectAccountForm({ host, onDone }: { host: string; onDone?(): void }) {
  const t = useText()
  const [username, setUsername] = useState('')
  const [token, setToken] = useState('')
  const busy = gitStore((state) => state.remoteBusy)
  return (
    <RemoteForm
      onSubmit={() => connectAccount(host, token, username).then((wentWell) => wentWell && onDone?.())}
    >
      <Note>{t('git.remote.connect.desc', { host })}</Note>
      <RemoteField name={t('git.remote.connect.username')} value={username} onChange={setUsername} />
      <RemoteField name={t('git.remote.connect.token')} type="password" value={token} onChange={setToken} />
      <div className="ui-actions">
        <Button type="submit" variant="primary" size="sm" disabled={busy || token.trim() === ''}>
          {t('git.remote.connect.button')}
        </Button>
        <Note>{t('git.remote.connect.scope')}</Note>
      </div>
      <Note>{t('git.remote.connect.scopeNote')}</Note>
    </RemoteForm>
  )
}
