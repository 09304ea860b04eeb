/** Reading the verdict of a verification report. It never guesses: "PASSED" is no verdict. */

export type Verdict = 'PASS' | 'FAIL' | 'PARTIAL' | 'UNVERIFIABLE'

const VERDICT_LINE = /VERDICT\s*[:：]\s*\**\s*(PASS|FAIL|PARTIAL|UNVERIFIABLE)\b/gi

/** The last one counts, because a report may quote its own instructions. */
export function parseVerdict(report: string): Verdict | undefined {
  return [...report.matchAll(VERDICT_LINE)].at(-1)?.[1]?.toUpperCase() as Verdict | undefined
}
