/**
 * For ordering what a search has found: 0 for the thing that was asked for by just this name, 1 for a name that begins so,
 * 2 for one that has the words, else 3. The further names, such as ids, only count whole.
 */
export function nameDistance(query: string, name: string, ...ids: string[]): number {
  const wanted = query.trim().toLowerCase()
  const at = name.toLowerCase().indexOf(wanted)
  if ([name, ...ids].some((text) => text.toLowerCase() === wanted)) return 0
  return at === 0 ? 1 : at > 0 ? 2 : 3
}
