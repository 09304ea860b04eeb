/** What kind of failure a test's error text describes. */

/** The first that fits holds. */
const SIGNS = [
  ['import', /cannot find module|no module named|import error|import: no file|ModuleNotFoundError/i],
  ['timeout', /timeout|timed out|exceeded.*(?:time|limit)/i],
  ['assertion', /assert|expected.*to (?:equal|be|have)|expect\(|toBe\(/i],
  [
    'compile',
    /undefined reference|no such file|syntax error at |compilation failed|compile error|error:.*\.(?:cpp|ino|h):/i,
  ],
  ['crash', /segmentation|panic|core dumped|aborted|crash/i],
] as const

export type FailureCategory = (typeof SIGNS)[number][0] | 'unknown'

export function categorizeError(text: string): FailureCategory {
  return SIGNS.find(([, sign]) => sign.test(text))?.[0] ?? 'unknown'
}
