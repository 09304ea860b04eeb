/** The line at the editor's foot while clangd is on its way, and when it has not come. */
import { X } from 'lucide-react'
import { bridge } from '../../base/bridge.ts'
import { useText } from '../../base/i18n/text.ts'
import { IconButton } from '../../base/kit/IconButton.tsx'
import { LinkButton } from '../../base/kit/LinkButton.tsx'
import { clangdStore } from './clangdStore.ts'
import './clangdNote.css'

const inMegabytes = (bytes: number) => Math.round(bytes / 1e6)

export function ClangdNote() {
  const t = useText()
  const { status, dismissed } = clangdStore()
  if (status.state === 'there') return null
  if (status.state === 'missing')
    return status.reason === dismissed ? null : (
      <div className="clangd-note" role="status">
        <span>{status.reason}</span>
        <LinkButton onClick={() => bridge.lsp.fetchClangd()}>{t('editor.fetchHelp')}</LinkButton>
        <IconButton
          size="sm"
          label={t('common.close')}
          icon={<X />}
          onClick={() => clangdStore.setState({ dismissed: status.reason })}
        />
      </div>
    )
  const [done, total] = [inMegabytes(status.received), inMegabytes(status.total)]
  return (
    <div className="clangd-note">
      <span>{t('editor.helpIsComing', { done, total: total || '?' })}</span>
      <LinkButton onClick={() => bridge.lsp.cancelClangd()}>{t('dialog.cancel')}</LinkButton>
    </div>
  )
}
