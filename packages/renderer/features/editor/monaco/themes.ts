/** The editor's colours, on top of Monaco's own light and dark theme. */
import type { editor } from 'monaco-editor'

export const themes: Record<string, editor.IStandaloneThemeData> = {
  'arduino-light': {
    base: 'vs',
    inherit: true,
    rules: [
      { token: 'predefined', foreground: '267f99', fontStyle: 'bold' },
      { token: 'constant', foreground: '0000ff' },
      { token: 'keyword', foreground: 'af00db' },
      { token: 'string', foreground: 'a31515' },
      { token: 'comment', foreground: '008000', fontStyle: 'italic' },
      { token: 'function', foreground: '795e26' },
    ],
    colors: {
      'editor.background': '#ffffff',
      'editor.foreground': '#1e1e1e',
      'editorCursor.foreground': '#00979D',
      'editor.selectionBackground': '#add6ff',
      'editorLineNumber.foreground': '#6f6a62',
      'editorLineNumber.activeForeground': '#1e1e1e',
      'editorBracketHighlight.foreground2': '#1f7a1f',
    },
  },
  'arduino-dark': {
    base: 'vs-dark',
    inherit: true,
    rules: [
      { token: 'predefined', foreground: '4EC9B0', fontStyle: 'bold' },
      { token: 'constant', foreground: '569CD6' },
      { token: 'keyword', foreground: 'C586C0' },
      { token: 'string', foreground: 'CE9178' },
      { token: 'comment', foreground: '6A9955', fontStyle: 'italic' },
      { token: 'type', foreground: '4EC9B0' },
      { token: 'function', foreground: 'DCDCAA' },
      { token: 'number', foreground: 'B5CEA8' },
    ],
    colors: {
      'editor.background': '#1e1e1e',
      'editor.foreground': '#cccccc',
      'editor.lineHighlightBackground': '#2a2d2e',
      'editorCursor.foreground': '#00979D',
      'editor.selectionBackground': '#264f78',
      'editor.inactiveSelectionBackground': '#3a3d41',
    },
  },
}
