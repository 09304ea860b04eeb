/** The strip along the bottom: on the left what builds the project, on the right the state of the workbench. */
import { InterpreterPicker } from '../../features/run/InterpreterPicker.tsx'
import './StatusBar.css'
import { Globe, Moon, Sun } from 'lucide-react'
import { useText } from '../../base/i18n/text.ts'
import { StatusItem } from '../../base/kit/StatusItem.tsx'
import { preferences, switchLanguage, switchTheme } from '../../base/state/preferences.ts'
import { AgentsStatusItem } from '../../features/agents/AgentsStatusItem.tsx'
import { AiStatusItems } from '../../features/chat/AiStatusItems.tsx'
import { BoardStatusItem } from '../../features/device/BoardStatusItem.tsx'
import { ToolchainPicker } from '../../features/device/ToolchainPicker.tsx'
import { editorStore } from '../../features/editor/editorStore.ts'
import { GitStatusItem } from '../../features/git/GitStatusItem.tsx'
import { BackendsStatusItem } from '../../features/plugins/BackendsStatusItem.tsx'

export function StatusBar() {
  return (
    <footer className="status-bar">
      <ToolchainPicker />
      <InterpreterPicker />
      <BoardStatusItem />
      <GitStatusItem />
      <span className="status-bar__space" />
      <BackendsStatusItem />
      <AgentsStatusItem />
      <LanguageItem />
      <ThemeItem />
      <CursorItem />
      <StatusItem>UTF-8</StatusItem>
      <AiStatusItems />
    </footer>
  )
}

function LanguageItem() {
  const t = useText()
  return (
    <StatusItem icon={<Globe />} title={t('status.switchLanguage')} onClick={switchLanguage}>
      {t('status.languageName')}
    </StatusItem>
  )
}

function ThemeItem() {
  const t = useText()
  const isDark = preferences((state) => state.theme === 'dark')
  const other = isDark ? 'light' : 'dark'
  return (
    <StatusItem
      icon={isDark ? <Moon /> : <Sun />}
      title={t('status.switchTheme', { theme: other })}
      onClick={switchTheme}
    />
  )
}

function CursorItem() {
  const t = useText()
  const line = editorStore((state) => state.cursorLine)
  const column = editorStore((state) => state.cursorColumn)
  return <StatusItem>{t('status.cursor', { line, column })}</StatusItem>
}
