/** The address of a view's page, in the form in which plugins know it. The theme is in it for the first paint. */
export function viewAddress(pluginId: string, entry: string | undefined, theme: string): string {
  const [, path = '', fragment] = /^\/*([^#]*)(.*)$/s.exec(entry || 'ui/index.html')!
  return `pelorand-plugin://${pluginId}/${path}${path.includes('?') ? '&' : '?'}theme=${theme}${fragment}`
}
