/** The toolbar's sign of a download, or of its failure. */
import './updates.css'
import { Download, TriangleAlert } from 'lucide-react'
import { useState } from 'react'
import { bridge } from '../../base/bridge.ts'
import { useText } from '../../base/i18n/text.ts'
import { Button } from '../../base/kit/Button.tsx'
import { clamp } from '../../base/kit/clamp.ts'
import { Dialog } from '../../base/kit/Dialog.tsx'
import { Progress } from '../../base/kit/Progress.tsx'
import { updateStore } from './updateStore.ts'

export function UpdateIndicator() {
  const t = useText()
  const { status, percent = 0 } = updateStore()
  if (status === 'error') return <UpdateFailure />
  if (status !== 'available' && status !== 'downloading') return null
  const done = clamp(percent, 0, 100)
  return (
    <div className="update-pill" title={`${t('update.downloadingNew')} ${done}%`}>
      <Download />
      <span>{t('update.downloadingNew')}</span>
      <Progress variant="circular" size={16} value={done} ariaLabel={`${done}%`} />
    </div>
  )
}

function UpdateFailure() {
  const t = useText()
  const { message, dismiss } = updateStore()
  const [isOpen, setIsOpen] = useState(false)

  function retry() {
    dismiss()
    void bridge.update.check()
  }

  return (
    <>
      <button
        type="button"
        className="update-pill is-failed"
        aria-label={t('update.failedTitle')}
        title={message || t('update.failedTitle')}
        onClick={() => setIsOpen(true)}
      >
        <TriangleAlert />
        <span>{t('update.failedTitle')}</span>
      </button>
      <Dialog open={isOpen} width={420} title={t('update.failedTitle')} onClose={dismiss}>
        <div className="update-dialog is-failed">
          <TriangleAlert />
          {message && <div className="update-dialog__text">{message}</div>}
          <Button data-autofocus variant="primary" onClick={retry}>
            {t('app.retry')}
          </Button>
          <Button onClick={dismiss}>{t('common.close')}</Button>
        </div>
      </Dialog>
    </>
  )
}
