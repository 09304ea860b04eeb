/** A whole number held between two bounds; one that is missing, zero or no number counts as `usual`. */
export function boundedArg(value: unknown, usual: number, min: number, max: number): number {
  return Math.min(max, Math.max(min, Math.trunc(Number(value)) || usual))
}
