import { useState } from 'react'
import { useText } from '../../../base/i18n/text.ts'
import { Button } from '../../../base/kit/Button.tsx'
import { InfoTip } from '../../../base/kit/InfoTip.tsx'
import { gitStore } from '../gitStore.ts'
import { RemoteField, RemoteForm } from './RemoteForm.tsx'
import { removeRemote, setRemoteUrl } from './remoteActions.ts'

export function RemoteUrlForm({ isLinked, onDone }: { isLinked: boolean; onDone?(): void }) {
  const t = useText()
  const [url, setUrl] = useState('')
  const busy = gitStore((state) => state.remoteBusy)
  const finish = (wentWell: boolean) => wentWell && onDone?.()
  const title = t(isLinked ? 'git.remote.changeTitle' : 'git.remote.linkTitle')
  return (
    <RemoteForm onSubmit={() => setRemoteUrl(url).then(finish)}>
      <RemoteField name={t('git.remote.urlForm.placeholder')} value={url} onChange={setUrl} />
      <div className="ui-actions">
        <Button type="submit" variant="outline" size="sm" disabled={busy || url.trim() === ''}>
          {t(busy ? 'git.remote.processing' : 'git.remote.link')}
        </Button>
        {isLinked && (
          <Button variant="outline" size="sm" disabled={busy} onClick={() => removeRemote().then(finish)}>
            {t('git.remote.unlink')}
          </Button>
        )}
        {/* Written out, it would push the changes of every project without a remote out of sight. */}
        <InfoTip
          className="ui-end"
          text={`${t('git.remote.urlForm.tip', { title })} ${t('git.remote.urlForm.tokenWarn')}`}
        />
      </div>
    </RemoteForm>
  )
}
