/** Counts and failures from what a test framework has printed. Its own summary holds over the marks of single tests. */
import { stripVTControlCharacters } from 'node:util'
import { categorizeError, type FailureCategory } from './categorizeError.ts'

export interface TestFailure {
  name: string
  file?: string
  error: string
  category: FailureCategory
}

type Counts = Record<'passed' | 'failed' | 'skipped', number>

export interface TestRunResult extends Counts {
  failures: TestFailure[]
}

/** Lines whose numbers stand before their words. A run may print several, which add up. */
const SUMMARY_LINES = [
  /^=* ?\d+ [a-z]+(?:, \d+ [a-z]+)* in [\d.]+s/, // pytest
  /^Tests:? +\d+ /, // vitest, jest
  /^test result: /, // cargo
  /^\d+ (?:passing|failing|pending)\b/, // mocha
]

const WORDS = {
  passed: 'passed|passing',
  failed: 'failed|failing|errors?(?=,| in )',
  skipped: 'skipped|pending|ignored',
}
const NO_TESTS = /^(?:Ran 0 tests|=* ?no tests ran|running 0 tests|[ℹ#] tests 0|0 passing)\b/i
/** Some runners call it a success, others end with 5. */
const NO_TESTS_CODES = [0, 5]
const FAILED_MARK = /^[✕×✗✖]\s*(?!\s|failing tests:)/
const SOUNDS_WRONG = /error|fail|assert|cannot find|no module|ModuleNotFound/i

/** A run whose exit code is not 0 has at least one failed test. One in which no test ran has a failure, but no such test. */
export function parseTestOutput(output: string, exitCode: number | null): TestRunResult {
  const lines = stripVTControlCharacters(output)
    .split('\n')
    .map((line) => line.trim())
  const readings = [nodeSummary, unittestSummary, wordedSummary, verdictLines, markedLines, anyCounts]
  const found = readings.map((read) => read(lines))
  const counts = found.find(({ passed, failed, skipped }) => passed + failed + skipped > 0) ?? count(() => 0)
  const failures = [...new Set(lines)].flatMap((line) => readFailure(line) ?? [])
  if (counts.failed > 0) return { ...counts, failures }
  const none = counts.passed + counts.skipped === 0 && lines.find((line) => NO_TESTS.test(line))
  if (none && NO_TESTS_CODES.includes(exitCode ?? -1))
    return { ...counts, failures: [{ name: '(test run)', error: none, category: 'unknown' }] }
  if (exitCode === 0) return { ...counts, failures: [] }

  const error = lines.find((line) => SOUNDS_WRONG.test(line)) ?? `exit ${exitCode ?? '?'}`
  return { ...counts, failed: 1, failures: [{ name: '(test run)', error, category: categorizeError(error) }] }
}

function nodeSummary(lines: string[]): Counts {
  const words = { passed: 'pass', failed: 'fail|cancelled', skipped: 'skipped' }
  return count((kind) => sumOf(lines, `^[ℹ#] (?:${words[kind]}) (\\d+)$`))
}

function unittestSummary(lines: string[]): Counts {
  const total = sumOf(lines, '^Ran (\\d+) tests?\\b')
  const verdicts = total > 0 ? lines.filter((line) => /^(?:OK\b|FAILED \()/.test(line)) : []
  const failed = sumOf(verdicts, '(?<!expected )(?:failures|errors)=(\\d+)')
  const skipped = sumOf(verdicts, 'skipped=(\\d+)')
  return { passed: Math.max(0, total - failed - skipped), failed, skipped }
}

function wordedSummary(lines: string[]): Counts {
  const summaries = lines.filter((line) => SUMMARY_LINES.some((form) => form.test(line)))
  return count((kind) => sumOf(summaries, `\\b(\\d+) (?:${WORDS[kind]})\\b`))
}

function verdictLines(lines: string[]): Counts {
  return count((kind) => lines.filter((line) => new RegExp(`(?<!\\d)\\s${kind}$`, 'i').test(line)).length)
}

function markedLines(lines: string[]): Counts {
  const marked = (mark: RegExp) => lines.filter((line) => mark.test(line)).length
  return { passed: marked(/^[✓√✔]/), failed: marked(FAILED_MARK), skipped: 0 }
}

function anyCounts(lines: string[]): Counts {
  const text = lines.join('\n')
  return count((kind) => Number(new RegExp(`\\b(\\d+) +(?:${WORDS[kind]})\\b`, 'i').exec(text)?.[1] ?? 0))
}

function readFailure(line: string): TestFailure | undefined {
  const [, file, name, error] = /^FAILED\s+(.+?)::(\S+)\s+-\s*(.+)/.exec(line) ?? [] // pytest
  if (name && error) return { name, file, error, category: categorizeError(error) }
  if (FAILED_MARK.test(line)) return { name: line.replace(FAILED_MARK, ''), error: line, category: 'unknown' }
  const named = /^(?:FAIL|ERROR): +(\S+)/.exec(line)?.[1] // unittest
  return named ? { name: named, error: line, category: categorizeError(line) } : undefined
}

function count(of: (kind: keyof Counts) => number): Counts {
  return { passed: of('passed'), failed: of('failed'), skipped: of('skipped') }
}

/** Of the numbers that the pattern's group finds. */
function sumOf(lines: string[], pattern: string): number {
  const matches = lines.join('\n').matchAll(new RegExp(pattern, 'gm'))
  return [...matches].reduce((total, [, number]) => total + Number(number), 0)
}
