/** The day of an instant in this machine's zone, such as "2026-03-05": what daily counters are kept by. */
export function localDateKey(timeMs: number): string {
  const date = new Date(timeMs)
  const padded = (part: number) => String(part).padStart(2, '0')
  return `${date.getFullYear()}-${padded(date.getMonth() + 1)}-${padded(date.getDate())}`
}
