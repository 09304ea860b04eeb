import { expect, test } from 'vitest'
import { isTestOrBuild, isVerificationCommand, isVerificationOnlyCommand } from './verificationCommands.ts'

const OPTIONS = '--flag '.repeat(50)

test.each<[command: string, verifies: boolean, doesNothingElse: boolean]>([
  ['cd proj && npm test && echo OK', true, true],
  ['npm test 2>&1', true, true],
  ['make >/dev/null\n', true, true],
  ['uv run -m unittest', true, true],
  ['curl -s https://localhost/', true, true],
  ['curl https://localhost/', false, false],
  ['cd test && ls', false, false],
  ['echo test', false, false],
  ['cat f | grep test', false, false],
  ['', false, false],
  [`run ${OPTIONS} test`, false, true],
  ['npm test && ls', true, false],
  ['npm test > src/main.cpp', true, false],
  ['npm test & del test.c', true, false],
  [`npm test ${OPTIONS} && del firmware/main.ino`, true, false],
  ['npm test $(reboot)', true, false],
  ['npm test `reboot`', true, false],
  ['npm test <(reboot)', true, false],
  ['npm test\nreboot', true, false],
])('%j verifies: %s, and does nothing else: %s', (command, verifies, doesNothingElse) => {
  expect([isVerificationCommand(command), isVerificationOnlyCommand(command)]).toEqual([
    verifies,
    doesNothingElse,
  ])
})

test('running a program is neither a test nor a build', () => {
  const commands = [
    'npm test | tail',
    'cd app; make',
    'python app.py',
    'node app.js',
    'cargo run',
    'echo build',
  ]
  expect(commands.filter(isTestOrBuild)).toEqual(['npm test | tail', 'cd app; make'])
})
