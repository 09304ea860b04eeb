import './Toolbar.css'
import { Activity, PanelLeft, Settings } from 'lucide-react'
import { useText } from '../../base/i18n/text.ts'
import { IconButton } from '../../base/kit/IconButton.tsx'
import { toggleBottomTab } from '../../base/state/toggleBottomTab.ts'
import { uiStore } from '../../base/state/uiStore.ts'
import { BuildButtons } from '../../features/compile/BuildButtons.tsx'
import { WindowControls } from './WindowControls.tsx'

export function Toolbar() {
  const t = useText()
  const isLeftPanelVisible = uiStore((state) => state.leftPanelVisible)
  const { toggleLeftPanel, setSettingsOpen } = uiStore.getState()
  return (
    <header className="toolbar">
      <div className="toolbar__brand">
        <Logo />
        {t('app.title')}
      </div>
      <IconButton
        label={t('menu.toggleLeftPanel')}
        title={t('sidebar.files')}
        icon={<PanelLeft />}
        className={isLeftPanelVisible ? undefined : 'is-off'}
        aria-pressed={isLeftPanelVisible}
        onClick={toggleLeftPanel}
      />
      <span className="toolbar__separator" />
      <BuildButtons />
      <IconButton label={t('panel.monitor')} icon={<Activity />} onClick={() => toggleBottomTab('monitor')} />
      <span className="toolbar__space" />
      <IconButton label={t('toolbar.settings')} icon={<Settings />} onClick={() => setSettingsOpen(true)} />
      <WindowControls />
    </header>
  )
}

/** A jumper wire between two holes. */
function Logo() {
  return (
    <svg viewBox="0 0 24 24" stroke="currentColor" strokeWidth="3" fill="currentColor" aria-hidden="true">
      <path d="M4 17C4 2.5 20 2.5 20 17" fill="none" />
      <circle cx="4" cy="19" r="1.6" />
      <circle cx="20" cy="19" r="1.6" />
    </svg>
  )
}
