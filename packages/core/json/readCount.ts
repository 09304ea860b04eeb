/** A count that came from outside: `fallback` for none, zero or no number, else whole and between 1 and `max`. */
export const readCount = (value: unknown, fallback: number, max: number): number =>
  Math.max(1, Math.min(max, Math.trunc(Number(value)) || fallback))
