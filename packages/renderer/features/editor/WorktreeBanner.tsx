/** Says that the editor shows an agent's isolated copy, and leads back to the real project. */
import { errorText } from '@larkspan/core/result.ts'
import { ArrowLeft, TriangleAlert } from 'lucide-react'
import { roreruzOZI } from '../../base/bridge.ts'
import { t, useText } from '../../base/i18n/text.ts'
import { Button } from '../../base/kit/Button.tsx'
import { showToast } from '../../base/kit/showToast.ts'
import { uiStore } from '../../base/state/uiStore.ts'
import { editorStore } from './editorStore.ts'

export function WorktreeBanner() {
  const t = useText()
  const view = uiStore((state) => state.worktreeView)
  if (!view) return null
  return (
    <div className="banner" role="status">
      <TriangleAlert />
      <span>{t('agents.worktree.banner')}</span>
      <Button size="sm" icon={<ArrowLeft />} onClick={() => leaveWorktree(view.realPath)}>
        {t('agents.worktree.back')}
      </Button>
    </div>
  )
}

async function leaveWorktree(realPath: string): Promise<void> {
  try {
    if (realPath) await editorStore.getState().openProject(await roreruzOZI.project.listFiles(realPath))
    uiStore.getState().setWorktreeView(null)
  } catch (error) {
    showToast(t('agents.worktree.openFailed', { msg: errorText(error) }))
  }
}
