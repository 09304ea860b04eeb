import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { expect, test } from 'vitest'
import { detectTestCommand } from './detectTestCommand.ts'
import { parseTestOutput } from './parseTestOutput.ts'

test.each([
  ['mocha', '  ✔ a\n  ✔ b\n  1) c\n  2 passing (3ms)\n  1 pending\n  1 failing'],
  [
    'vitest',
    ' × c 2ms\n Test Files  1 failed (1)\n \x1b[2m Tests \x1b[22m 1 failed | 2 passed | 1 skipped (4)',
  ],
  ['jest', 'Test Suites: 1 failed, 1 total\nTests:       1 failed, 1 skipped, 2 passed, 4 total'],
  ['TAP', 'not ok 3 - c\n# tests 4\n# pass 2\n# fail 1\n# skipped 1'],
  ['pytest', 't.py::a PASSED [ 25%]\n==== 2 passed, 1 skipped, 1 error in 0.02s ===='],
  ['unittest', 'c (t.T.c) ... FAIL\nRan 4 tests in 0.0s\n\nFAILED (failures=1, skipped=1)'],
  [
    'cargo',
    'test c ... FAILED\ntest result: FAILED. 1 passed; 1 failed; 1 ignored\ntest result: ok. 1 passed; 0 failed',
  ],
  ['verdicts alone', 'a PASSED\nb PASSED\nc FAILED\nd SKIPPED'],
  ['some other runner', 'Done: 2 passed, 1 failed, 1 skipped'],
])('%s: 2 passed, 1 failed, 1 skipped', (_framework, output) => {
  expect(parseTestOutput(output, 1)).toMatchObject({ passed: 2, failed: 1, skipped: 1 })
})

test.each([
  [
    'FAILED t.py::x - AssertionError: boom\n1 failed in 0.1s',
    { name: 'x', file: 't.py', category: 'assertion' },
  ],
  ['✖ x\nℹ fail 1\n✖ failing tests:\n✖ x', { name: 'x' }],
  ['ERROR: x (t.T)\nRan 1 test\nFAILED (errors=1)', { name: 'x' }],
  ["ok\nError: Cannot find module 'a'", { name: '(test run)', category: 'import' }],
  ['✓ a\nSegmentation fault', { name: '(test run)', error: 'exit 1' }],
])('a failed run names its failure: %j', (output, failure) => {
  expect(parseTestOutput(output, 1)).toMatchObject({ failed: 1, failures: [failure] })
})

test.each([
  ['test_x ... \nRan 0 tests in 0.000s\n\nOK', 0],
  ['collected 0 items\n==== no tests ran in 0.01s ====', 5],
])('no test run is no pass: %j', (output, code) => {
  expect(parseTestOutput(output, code)).toMatchObject({
    passed: 0,
    failed: 0,
    failures: [{ name: '(test run)' }],
  })
})

test('a run that ends well has no failure, whatever it logs', () => {
  expect(parseTestOutput('ERROR: retrying', 0)).toEqual({ passed: 0, failed: 0, skipped: 0, failures: [] })
})

test.each<[Record<string, string>, string | undefined, hasPytest?: boolean]>([
  [{ 'package.json': '{"scripts":{"test":"mocha"}}', 'go.mod': '' }, 'mocha'],
  [{ 'package.json': '{"scripts":{"test":"echo Error: no test specified && exit 1"}}' }, undefined],
  [{ 'package.json': '{', 'pyproject.toml': '' }, 'python -m pytest -v'],
  [{ 'tests/': '', 'Cargo.toml': '', 'test_a.py': '' }, 'cargo test'],
  [{ 'test_a.py': '' }, 'python -m pytest -v', true],
  [{ 'test_a.py': '' }, 'python -m unittest discover -v'],
  [{ 'requirements.txt': '', 'tests/test_a.py': '' }, 'python -m pytest -v', true],
  [{ 'tests/test_a.py': '' }, 'python -m unittest discover -v -s tests'],
  [{ 'tests/test_a.py': '', 'tests/__init__.py': '' }, 'python -m unittest discover -v'],
])('the command for %j', async (files, command, hasPytest = false) => {
  expect(await detectTestCommand(tempFolder(files), async () => hasPytest)).toBe(command)
})
