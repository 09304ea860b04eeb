/** Says that the editor shows an agent's isolated copy, and leads back to the real project. */
import { errorText } from '@larkspan/core/result.ts'
import { ArrowLeft, TriangleAlert } from 'lucide-react'
import { t, useText } from '../../base/i18n/text.ts'
import { Button } from '../../base/kit/Button.tsx'
import { showToast } from '../../base/kit/showToast.ts'
import { leaveWorktree, type WorktreeView, worktreeStore } from './worktreeStore.ts'

export function WorktreeBanner() {
  const t = useText()
  const view = worktreeStore((state) => state.view)
  if (!view) return null
  return (
    <div className="banner" role="status">
      <TriangleAlert />
      <span>{t('agents.worktree.banner')}</span>
      <Button size="sm" icon={<ArrowLeft />} onClick={() => goBack(view)}>
        {t('agents.worktree.back')}
      </Button>
    </div>
  )
}

async function goBack(view: WorktreeView): Promise<void> {
  try {
    await leaveWorktree(view)
  } catch (error) {
    showToast(t('agents.worktree.openFailed', { msg: errorText(error) }))
  }
}
