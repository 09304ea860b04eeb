import { GitBranch } from 'lucide-react'
import { useText } from '../../base/i18n/text.ts'
import { StatusItem } from '../../base/kit/StatusItem.tsx'
import { uiStore } from '../../base/state/uiStore.ts'
import { gitStore } from './gitStore.ts'
import { statusTooltip, summarizeStatus } from './statusTexts.ts'

export function GitStatusItem() {
  const t = useText()
  const status = gitStore((state) => state.repo?.status)
  if (!status) return null
  return (
    <StatusItem
      icon={<GitBranch />}
      title={statusTooltip(status, t)}
      tone={status.entries.length > 0 ? 'text' : undefined}
      isName
      onClick={() => uiStore.getState().setLeftPanelTab('git')}
    >
      {summarizeStatus(status, t)}
    </StatusItem>
  )
}
