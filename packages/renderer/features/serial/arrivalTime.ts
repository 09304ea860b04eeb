/** The time before a received line. */

/** Formatting is slow, and thousands of lines can share a second. */
let last = { second: Number.NaN, text: '' }

export function withTime(line: string, timeMs: number): string {
  const second = Math.floor(timeMs / 1000)
  if (second !== last.second)
    last = { second, text: new Date(timeMs).toLocaleTimeString(undefined, { hourCycle: 'h23' }) }
  return `[${last.text}.${String(timeMs % 1000).padStart(3, '0')}] ${line}`
}

export const withoutTime = (line: string): string => line.replace(/^\[[^\]]+\.\d{3}\] /, '')
