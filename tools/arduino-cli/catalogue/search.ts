/** Finding and ordering the entries of an index. */

/** Whether every word of the query occurs in one of the texts, in any case. */
export function matchesWords(query: string, ...texts: string[]): boolean {
  const all = texts.join(' ').toLowerCase()
  return query
    .toLowerCase()
    .split(/\s+/)
    .every((word) => all.includes(word))
}

/** Orders releases from the oldest to the newest. */
export const byVersion = (a: { version: string }, b: { version: string }): number =>
  a.version.localeCompare(b.version, 'en', { numeric: true })
