import { Logo } from '../../base/kit/Logo.tsx'
import { AccountMenu } from '../../features/account/AccountMenu.tsx'
import { RunButtons } from '../../features/run/RunButtons.tsx'
import { symbolSearchStore } from '../../features/symbolSearch/symbolSearchStore.ts'
import { TerminalButton } from '../../features/terminal/TerminalButton.tsx'
import { UpdateIndicator } from '../../features/updates/UpdateIndicator.tsx'
import { MenuBar } from '../commands/MenuBar.tsx'
import './Toolbar.css'
import { Activity, Columns2, PanelLeft, SearchCode, Settings } from 'lucide-react'
import { useText } from '../../base/i18n/text.ts'
import { IconButton } from '../../base/kit/IconButton.tsx'
import { toggleBottomTab, useIsShowing } from '../../base/state/toggleBottomTab.ts'
import { uiStore } from '../../base/state/uiStore.ts'
import { BuildButtons } from '../../features/compile/BuildButtons.tsx'

export function Toolbar() {
  const t = useText()
  const isLeftPanelVisible = uiStore((state) => state.leftPanelVisible)
  const isEditorVisible = uiStore((state) => state.editorWidth > 0)
  const isMonitorShowing = useIsShowing('monitor')
  const isSymbolSearchOpen = symbolSearchStore((state) => state.isOpen)
  const { toggleLeftPanel, toggleEditor, setSettingsOpen } = uiStore.getState()
  return (
    <header className="toolbar">
      <div className="toolbar__brand">
        <Logo />
        <span>{t('app.title')}</span>
      </div>
      <IconButton
        label={t('menu.toggleLeftPanel')}
        title={t('sidebar.files')}
        icon={<PanelLeft />}
        className={isLeftPanelVisible ? undefined : 'is-off'}
        aria-pressed={isLeftPanelVisible}
        onClick={toggleLeftPanel}
      />
      <IconButton
        label={t('menu.toggleEditor')}
        icon={<Columns2 />}
        className={isEditorVisible ? undefined : 'is-off'}
        aria-pressed={isEditorVisible}
        onClick={toggleEditor}
      />
      <span className="toolbar__separator" />
      <MenuBar />
      <span className="toolbar__separator" />
      <RunButtons />
      <BuildButtons />
      <IconButton
        label={t('panel.monitor')}
        icon={<Activity />}
        aria-pressed={isMonitorShowing}
        onClick={() => toggleBottomTab('monitor')}
      />
      <TerminalButton />
      <IconButton
        label={t('toolbar.searchSymbols')}
        icon={<SearchCode />}
        className={isSymbolSearchOpen ? 'is-searching' : undefined}
        aria-pressed={isSymbolSearchOpen}
        onClick={() => symbolSearchStore.setState({ isOpen: !isSymbolSearchOpen })}
      />
      <span className="toolbar__space" />
      <UpdateIndicator />
      <AccountMenu />
      <IconButton label={t('toolbar.settings')} icon={<Settings />} onClick={() => setSettingsOpen(true)} />
    </header>
  )
}
