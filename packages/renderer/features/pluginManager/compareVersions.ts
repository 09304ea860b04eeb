/** Part by part as numbers; a part that is missing or no number counts as 0. Negative when `a` is the older. */
export function compareVersions(a: string, b: string): number {
  const [left, right] = [partsOf(a), partsOf(b)]
  const differences = [...left, ...right].map((_, index) => (left[index] ?? 0) - (right[index] ?? 0))
  return Math.sign(differences.find(Boolean) ?? 0)
}

// A manifest may give its version as a number.
const partsOf = (version: string) =>
  String(version)
    .split('.')
    .map((part) => Number(part) || 0)
