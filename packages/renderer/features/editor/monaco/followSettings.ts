/** The user's settings, on the widget. */
import { shallow } from 'zustand/shallow'
import { t } from '../../../base/i18n/text.ts'
import { type Preferences, uiStore } from '../../../base/state/uiStore.ts'
import { type Editor, monaco } from './monaco.ts'

const WATCHED = [
  'theme',
  'language',
  'editorFontSize',
  'editorFontFamily',
  'editorTabSize',
  'editorWordWrap',
  'editorMinimap',
] as const

export function followSettings(editor: Editor): () => void {
  const watchedOf = (settings: Preferences) => WATCHED.map((name) => settings[name])
  // Monaco measures its font once; measured before the font has loaded, the caret drifts off the letters.
  const remeasure = () => monaco.editor.remeasureFonts()
  document.fonts.addEventListener('loadingdone', remeasure)
  applySettings(editor, uiStore.getState())
  const stop = uiStore.subscribe((now, before) => {
    if (!shallow(watchedOf(now), watchedOf(before))) applySettings(editor, now)
  })
  return () => {
    stop()
    document.fonts.removeEventListener('loadingdone', remeasure)
  }
}

function applySettings(editor: Editor, settings: Preferences): void {
  const defaults = uiStore.getInitialState()
  monaco.editor.setTheme(`arduino-${settings.theme}`)
  editor.updateOptions({
    fontSize: settings.editorFontSize || defaults.editorFontSize,
    fontFamily: settings.editorFontFamily || defaults.editorFontFamily,
    tabSize: settings.editorTabSize || defaults.editorTabSize,
    wordWrap: settings.editorWordWrap,
    minimap: { enabled: settings.editorMinimap, scale: 1, showSlider: 'mouseover' },
    readOnlyMessage: { value: t('editor.readOnly') },
  })
}
