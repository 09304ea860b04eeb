import { SquareTerminal } from 'lucide-react'
import { useText } from '../../base/i18n/text.ts'
import { IconButton } from '../../base/kit/IconButton.tsx'
import { toggleBottomTab, useIsShowing } from '../../base/state/toggleBottomTab.ts'
import { uiStore } from '../../base/state/uiStore.ts'
import { showTerminal } from './shellSession.ts'

export function TerminalButton() {
  const t = useText()
  return (
    <IconButton
      label={t('panel.terminal')}
      icon={<SquareTerminal />}
      aria-pressed={useIsShowing('terminal')}
      onClick={toggleTerminal}
    />
  )
}

function toggleTerminal(): void {
  toggleBottomTab('terminal')
  if (uiStore.getState().bottomPanelVisible) showTerminal()
}
