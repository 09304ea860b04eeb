const HIGHLIGHT_LANGUAGES = {
  cpp: ['ino', 'cpp', 'cxx', 'hpp', 'h', 'cc'],
  c: ['c'],
  python: ['py', 'pyw'],
  javascript: ['js', 'mjs', 'cjs'],
  typescript: ['ts', 'tsx'],
  json: ['json'],
  xml: ['html', 'htm', 'xml', 'svg'],
  css: ['css'],
  markdown: ['md', 'markdown'],
  bash: ['sh', 'bash', 'zsh'],
  rust: ['rs'],
  java: ['java'],
  go: ['go'],
  yaml: ['yaml', 'yml'],
}

/** The highlighter's language for a file's name or path; without one it guesses from the text. */
export function highlightLanguageForFile(path: string): string | undefined {
  const extension = path
    .split(/[\\/.]/)
    .at(-1)!
    .toLowerCase()
  return Object.entries(HIGHLIGHT_LANGUAGES).find(([, extensions]) => extensions.includes(extension))?.[0]
}
