/** The time before a received line. */

const clock = new Intl.DateTimeFormat(undefined, { timeStyle: 'medium', hourCycle: 'h23' })
/** Formatting is slow, and thousands of lines can share a second. */
let last = { second: Number.NaN, text: '' }

export function withTime(line: string, timeMs: number): string {
  const second = Math.floor(timeMs / 1000)
  if (second !== last.second) last = { second, text: clock.format(timeMs) }
  return `[${last.text}.${String(timeMs % 1000).padStart(3, '0')}] ${line}`
}

export const withoutTime = (line: string): string => line.replace(/^\[[^\]]+\.\d{3}\] /, '')
