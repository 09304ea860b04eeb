/** `run_test`: a project's tests, answered with their counts and failures. */
import { delimiter, join } from 'node:path'
import { stripVTControlCharacters } from 'node:util'
import { toolError } from '@larkspan/core/agent/toolError.ts'
import { cutTextFromEnd, cutWithEllipsis } from '@larkspan/core/text/cutText.ts'
import { checkDangerous } from '@larkspan/engine/commands/commandRisk.ts'
import { saveInFull } from '@larkspan/engine/results/toolOutput.ts'
import { detectTestCommand } from '@larkspan/engine/testRunner/detectTestCommand.ts'
import { parseTestOutput, type TestFailure } from '@larkspan/engine/testRunner/parseTestOutput.ts'
import { findProgram } from '@larkspan/system/findProgram.ts'
import { isFolder } from '@larkspan/system/lookAround.ts'
import { say } from '../../../base/say.ts'
import type { AgentTool } from '../../../base/tools/AgentTool.ts'
import { boundedArg } from '../../../base/tools/boundedArg.ts'
import { schema } from '../../../base/tools/schema.ts'
import { trimmedArg } from '../../../base/tools/toolArgs.ts'
import { runCommand } from './runCommand.ts'

const LOOK_MS = 10_000
const SHOWN_CHARS = 3000
const MAX_FAILURES = 10
const ERROR_CHARS = 200

export const runTestTool: AgentTool = {
  name: 'run_test',
  description:
    "Run the project's tests. Returns the counts of passed, failed and skipped tests, and each failure with a category (assertion, compile, timeout, import, crash). It detects the test script of package.json, pytest, unittest, go test and cargo test, or runs the given command.",
  parameters: schema.object({
    command: schema.string('An explicit test command; omit it to have one detected.'),
    subpath: schema.string('The folder to run in, relative to the workspace (default: the open project).'),
    timeoutMs: schema.integer('The time limit in milliseconds (default 120000).'),
  }),
  async run(args, { resolvePath, scope, signal }) {
    const cwd = resolvePath(trimmedArg(args.subpath) || scope.projectPath)
    if (!isFolder(cwd)) return toolError(say('runTest.noFolder', { cwd }))
    // As npm would: a test script names the project's own `mocha` or `vitest`.
    const env = { PATH: [join(cwd, 'node_modules', '.bin'), process.env.PATH].join(delimiter) }
    const start = (line: string, timeoutMs: number) => {
      const runnable = findProgram('python') ? line : line.replace(/^python /, 'python3 ')
      return runCommand(runnable, { cwd, env, timeoutMs, maxOutput: Infinity }, signal)
    }
    const succeeds = async (line: string) => (await start(line, LOOK_MS)).code === 0
    const command = trimmedArg(args.command) || (await detectTestCommand(cwd, succeeds))
    if (!command) return toolError(say('runTest.noFramework'))
    const danger = checkDangerous(command)
    if (danger) return toolError(say('runTest.dangerous', { danger }))

    const timeoutMs = boundedArg(args.timeoutMs, 120_000, 5000, 3_600_000)
    const { output, code } = await start(command, timeoutMs)
    const { passed, failed, skipped, failures } = parseTestOutput(output, code)
    const left = failures.length - MAX_FAILURES
    const plain = stripVTControlCharacters(output)
    const isFailed = failed > 0 || failures.length > 0
    const lines = [
      `TEST RESULTS: ${passed} passed, ${failed} failed, ${skipped} skipped (exit ${code ?? '?'})`,
      ...(failures.length > 0 ? ['FAILURES:', ...failures.slice(0, MAX_FAILURES).map(describe)] : []),
      ...(left > 0 ? [`  ... and ${left} more.`] : []),
      ...(isFailed && plain.length > SHOWN_CHARS ? [saveInFull(plain, 'run_test')] : []),
      `RAW OUTPUT (last ${SHOWN_CHARS} chars):`,
      cutTextFromEnd(plain, SHOWN_CHARS),
    ]
    return { text: lines.join('\n'), failed: isFailed }
  },
}

function describe({ category, name, file, error }: TestFailure): string {
  return `  - [${category}] ${name}${file ? ` (${file})` : ''}: ${cutWithEllipsis(error, ERROR_CHARS)}`
}
