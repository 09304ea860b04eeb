/** Chooses the folder in which the agent makes its projects: a new one, or one that exists. */
import { errorText } from '@larkspan/core/result.ts'
import { FolderOpen, FolderPlus } from 'lucide-react'
import { useState } from 'react'
import { bridge } from '../../../base/bridge.ts'
import { t, useText } from '../../../base/i18n/text.ts'
import { Button } from '../../../base/kit/Button.tsx'
import { Dialog } from '../../../base/kit/Dialog.tsx'
import { Input } from '../../../base/kit/Input.tsx'
import { uiStore } from '../../../base/state/uiStore.ts'
import { editorStore } from '../../editor/editorStore.ts'
import { isInside, isSameFile } from '../../editor/paths.ts'
import { closeProject } from '../../explorer/closeProject.ts'

export function WorkspaceChooser({ onClose }: { onClose(): void }) {
  const t = useText()
  /** Absent in the menu. */
  const [name, setName] = useState<string>()
  const [error, setError] = useState('')

  function changeName(next: string | undefined) {
    setName(next)
    setError('')
  }

  async function choose(choice: () => Promise<boolean>) {
    try {
      if (await choice()) onClose()
    } catch (failure) {
      setError(errorText(failure) || t('ai.workspace.createFailed'))
    }
  }
  const create = () =>
    name?.trim() ? choose(() => createWorkspace(name.trim())) : setError(t('ai.workspace.nameRequired'))

  const footer = (
    <>
      {name !== undefined && (
        <Button variant="ghost" onClick={() => changeName(undefined)}>
          {t('ai.workspace.back')}
        </Button>
      )}
      <Button onClick={onClose}>{t('ai.workspace.cancel')}</Button>
      {name !== undefined && (
        <Button variant="primary" onClick={create}>
          {t('ai.workspace.create')}
        </Button>
      )}
    </>
  )
  return (
    <Dialog open onClose={onClose} width={440} title={t('ai.workspace.select')} footer={footer}>
      <div className="workspace-chooser">
        {name === undefined ? (
          <>
            <button type="button" className="ui-option-card" data-autofocus onClick={() => changeName('')}>
              <FolderPlus />
              <span>
                {t('ai.workspace.new')}
                <small>{t('ai.workspace.newHint')}</small>
              </span>
            </button>
            <button type="button" className="ui-option-card" onClick={() => choose(pickWorkspace)}>
              <FolderOpen />
              <span>
                {t('ai.workspace.pickFolder')}
                <small>{t('ai.workspace.pickFolderHint')}</small>
              </span>
            </button>
          </>
        ) : (
          <>
            <Input
              autoFocus
              error={error !== ''}
              placeholder={t('ai.workspace.namePlaceholder')}
              ariaLabel={t('ai.workspace.namePlaceholder')}
              value={name}
              onChange={(event) => changeName(event.target.value)}
              onKeyDown={(event) => event.key === 'Enter' && !event.nativeEvent.isComposing && create()}
            />
            <small>{t('ai.workspace.willCreate', { name: name.trim() || '…' })}</small>
          </>
        )}
        {error && <div role="alert">{error}</div>}
      </div>
    </Dialog>
  )
}

async function pickWorkspace(): Promise<boolean> {
  const folder = await bridge.config.pickDirectory()
  if (!folder || !(await leaveProjectOutside(folder))) return false
  const entered = await bridge.workspace.setCurrent(folder)
  uiStore.getState().setCurrentWorkspace(entered)
  if (!isSameFile(entered, folder)) throw new Error(t('ai.workspace.tooWide'))
  return true
}

async function createWorkspace(name: string): Promise<boolean> {
  if (!(await leaveProjectOutside())) return false
  const created = await bridge.workspace.create(name)
  if (!created.ok) throw new Error(created.error)
  uiStore.getState().setCurrentWorkspace(created.path)
  return true
}

/** Outside the workspace a project's files could no longer be saved. Answers false when it has to stay open. */
async function leaveProjectOutside(folder?: string): Promise<boolean> {
  const { project } = editorStore.getState()
  if (!project || (folder && isInside(folder, project.path))) return true
  await closeProject()
  return editorStore.getState().project === null
}
