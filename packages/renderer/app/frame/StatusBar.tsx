/** The strip along the bottom: on the left what builds the project, on the right the state of the workbench. */
import './StatusBar.css'
import { Globe, Moon, Sun } from 'lucide-react'
import { roreruzOZI } from '../../base/bridge.ts'
import { useText } from '../../base/i18n/text.ts'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { StatusItem } from '../../base/kit/StatusItem.tsx'
import { uiStore } from '../../base/state/uiStore.ts'
import { BoardStatusItem } from '../../features/device/BoardStatusItem.tsx'
import { editorStore } from '../../features/editor/editorStore.ts'
import { BackendsStatusItem } from '../../features/plugins/BackendsStatusItem.tsx'
import { ToolchainPicker } from '../../features/toolchain/ToolchainPicker.tsx'

export function StatusBar() {
  return (
    <footer className="status-bar">
      <ToolchainPicker />
      <BoardStatusItem />
      <span className="status-bar__space" />
      <BackendsStatusItem />
      <LanguageItem />
      <ThemeItem />
      <CursorItem />
      <StatusItem>UTF-8</StatusItem>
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

function switchLanguage(): void {
  const { language, setLanguage } = uiStore.getState()
  const other = language === 'en' ? 'zh-CN' : 'en'
  setLanguage(other)
  roreruzOZI.config.set('language', other).catch(ignoreFailure)
}

function ThemeItem() {
  const t = useText()
  const isDark = uiStore((state) => state.theme === 'dark')
  const other = isDark ? 'light' : 'dark'
  return (
    <StatusItem
      icon={isDark ? <Moon /> : <Sun />}
      title={t('status.switchTheme', { theme: other })}
      onClick={() => uiStore.getState().setTheme(other)}
    />
  )
}

function CursorItem() {
  const t = useText()
  const line = editorStore((state) => state.cursorLine)
  const column = editorStore((state) => state.cursorColumn)
  return <StatusItem>{t('status.cursor', { line, column })}</StatusItem>
}
