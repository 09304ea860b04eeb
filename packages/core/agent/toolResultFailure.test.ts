import { expect, test } from 'vitest'
import { isFailedToolResultText, isVerificationTool } from './toolResultFailure.ts'

const results: [text: string | undefined, tool: string | undefined, isFailed: boolean][] = [
  [undefined, 'terminal', false],
  ['  Error: no such file', 'read_file', true],
  ['error : no', undefined, true],
  ['FailedPrecondition', 'read_file', true],
  ['No matches found', 'search_files', false],
  ['操作已被用户拒绝。', 'read_file', true],
  ['操作已被用户拒绝。然后', 'read_file', false],
  ['CMD FAILED (exit 1)', 'terminal', true],
  ['CMD FAILED (exit 1)', 'read_file', false],
  ['HTTP 503 busy', 'plugin_a_get', true],
  ['HTTP 503 busy', 'web_fetch', false],
  ['http 503 busy', 'plugin_a_get', false],
  ['{"ok":false,"error":"jammed"}', 'plugin_a_move', true],
  ['{"ok":false,"error":"jammed"}', 'skill_view', false],
  ['{"success":false,"error":null,"message":"jammed"}', undefined, true],
  ['{"ok":false,"error":{}}', undefined, true],
  ['{"ok":false,"error":" ","message":"jammed"}', undefined, false],
  ['{"ok":false,"moved":3}', undefined, false],
  ['{"ok":"false","error":"x"}', undefined, false],
  ['{ not JSON', undefined, false],
  ['[系统提示] 工具 read_file 已连续失败 3 次', 'read_file', true],
  ['timed out（已自动重试一次仍失败）', 'web_fetch', true],
  ['5 passed, 0 failed', 'run_test', false],
  ['2 passed, 1 failed', 'run_test', true],
  ['2 passed, 1 failed', 'git_log', false],
  ['固件编译 失败', 'plugin_a_compile', true],
  [`${'.'.repeat(240)} build failed`, 'terminal', false],
]
test.each(results)('%j from %s is a failure: %s', (text, tool, isFailed) => {
  expect(isFailedToolResultText(text, tool)).toBe(isFailed)
})

test('verification tools are known by their names', () => {
  const verifying = ['terminal', 'run_test', 'plugin_a_Upload', 'BUILD_all']
  const others = ['Terminal', 'compile', 'recompile', 'build_package', undefined]
  expect([...verifying, ...others].filter((name) => isVerificationTool(name))).toEqual(verifying)
})
