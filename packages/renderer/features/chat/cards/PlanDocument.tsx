/** The Markdown file behind a plan. While the plan waits for approval, saving the file rebuilds its steps. */
import { asFailure } from '@larkspan/core/result.ts'
import type { PlanPayload } from '@larkspan/core/types/plan.ts'
import { Copy, Download, FolderOpen } from 'lucide-react'
import { useEffect, useEffectEvent, useState } from 'react'
import { bridge } from '../../../base/bridge.ts'
import { t, useText } from '../../../base/i18n/text.ts'
import { askToConfirm } from '../../../base/kit/askToConfirm.ts'
import { Button } from '../../../base/kit/Button.tsx'
import { Dialog } from '../../../base/kit/Dialog.tsx'
import { LinkButton } from '../../../base/kit/LinkButton.tsx'
import { showToast } from '../../../base/kit/showToast.ts'
import { Tabs } from '../../../base/kit/Tabs.tsx'
import { MarkdownView } from '../../../base/markdown/MarkdownView.tsx'
import { copyText } from '../copyText.ts'

interface PlanDocumentProps {
  sessionId: string
  /** Shown when the file cannot be read. */
  fallback: string
  editable?: boolean
  /** What has been edited and neither saved nor given up. */
  draft?: string
  onDraft?(text?: string): void
  onSaved?(plan: PlanPayload): void
}

export function PlanDocumentLink(props: PlanDocumentProps) {
  const t = useText()
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <LinkButton onClick={() => setOpen(true)}>{t('ai.plan.doc.open')}</LinkButton>
      {isOpen && <PlanDocument {...props} onClose={() => setOpen(false)} />}
    </>
  )
}

function PlanDocument({
  sessionId,
  fallback,
  editable,
  draft,
  onDraft,
  onSaved,
  onClose,
}: PlanDocumentProps & { onClose(): void }) {
  const t = useText()
  /** Absent until the file has been read. */
  const [text, setText] = useState<string>()
  const [savedText, setSavedText] = useState<string>()
  const [note, setNote] = useState('')
  const [view, setView] = useState(editable ? 'edit' : 'preview')
  const [isSaving, setSaving] = useState(false)

  const load = useEffectEvent(async () => {
    const answer = await bridge.ai.planArtifactRead(sessionId).catch(asFailure)
    const stored = (answer.ok && answer.content) || fallback
    setText(draft ?? stored)
    setSavedText(stored)
    if (!answer.ok) setNote(t('ai.plan.doc.loadFailed', { msg: answer.error }))
    else if (answer.content === null) setNote(t('ai.plan.doc.missing'))
  })
  useEffect(() => void load(), [])

  async function save() {
    setSaving(true)
    const answer = await bridge.ai.planDraftUpdate(sessionId, text ?? '').catch(asFailure)
    setSaving(false)
    setNote(answer.ok ? '' : t('ai.plan.doc.saveFailed', { msg: answer.error }))
    if (!answer.ok) return
    setSavedText(text)
    onDraft?.()
    onSaved?.(answer.payload)
    showToast(answer.warning ? t('ai.plan.doc.saveFailed', { msg: answer.warning }) : t('ai.plan.doc.saved'))
  }

  async function close() {
    const isSaved = text === savedText
    if (!isSaved && !(await askToConfirm(t('editor.closeUnsaved'), t('ai.plan.doc.closeUnsaved')))) return
    onDraft?.()
    onClose()
  }

  const hasText = Boolean(text?.trim())
  const footer = (
    <div className="plan-document__footer">
      <Button variant="ghost" icon={<FolderOpen />} onClick={() => reveal(sessionId)}>
        {t('ai.plan.doc.reveal')}
      </Button>
      <Button
        variant="ghost"
        icon={<Download />}
        disabled={!hasText}
        onClick={() => exportPlan(sessionId, text!)}
      >
        {t('ai.plan.doc.export')}
      </Button>
      <Button variant="ghost" icon={<Copy />} disabled={!hasText} onClick={() => copyPlan(text!)}>
        {t('ai.plan.doc.copy')}
      </Button>
      {editable && (
        <Button variant="primary" loading={isSaving} disabled={!hasText} onClick={save}>
          {t('ai.plan.doc.save')}
        </Button>
      )}
    </div>
  )
  const views = [
    { key: 'edit', label: t('ai.plan.doc.edit') },
    { key: 'preview', label: t('ai.plan.doc.preview') },
  ]
  return (
    <Dialog
      open
      onClose={close}
      closeOnBackdrop={!editable}
      width={820}
      title={t(editable ? 'ai.plan.doc.title' : 'ai.plan.doc.readonly')}
      footer={footer}
    >
      <div className="plan-document">
        <header>
          {editable && <Tabs items={views} activeKey={view} onChange={setView} />}
          {t(editable ? 'ai.plan.doc.editHint' : 'ai.plan.doc.readonlyHint')}
        </header>
        {note && <div role="alert">{note}</div>}
        {view === 'edit' ? (
          <textarea
            data-autofocus
            className="ui-input"
            spellCheck={false}
            aria-label={t('ai.plan.doc.title')}
            placeholder={text === undefined ? '…' : t('ai.plan.doc.empty')}
            readOnly={text === undefined}
            value={text ?? ''}
            onChange={(event) => {
              setText(event.target.value)
              onDraft?.(event.target.value)
            }}
          />
        ) : (
          <MarkdownView text={text === undefined ? '…' : text.trim() || t('ai.plan.doc.empty')} />
        )}
      </div>
    </Dialog>
  )
}

async function reveal(sessionId: string): Promise<void> {
  const answer = await bridge.ai.planArtifactReveal(sessionId).catch(asFailure)
  if (!answer.ok) showToast(t('ai.plan.doc.revealFailed', { msg: answer.error }))
}

async function exportPlan(sessionId: string, text: string): Promise<void> {
  const answer = await bridge.file.saveText(`plan-${sessionId}.md`, text).catch(asFailure)
  if (answer.ok) showToast(t('ai.plan.doc.exported'))
  else if (answer.error) showToast(t('ai.plan.doc.exportFailed', { msg: answer.error }))
}

async function copyPlan(text: string): Promise<void> {
  if (await copyText(text)) showToast(t('ai.plan.doc.copied'))
}
