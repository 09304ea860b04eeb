/** The whole part of the first percentage in a line of output: 45 for "2.1 MiB / 4.6 MiB 45.3%". */
export function percentIn(line: string): number | undefined {
  const percent = Number(/(\d+)(?:\.\d+)?\s*%/.exec(line)?.[1])
  return percent <= 100 ? percent : undefined
}
