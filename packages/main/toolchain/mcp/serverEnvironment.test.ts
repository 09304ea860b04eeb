import { spawnSync } from 'node:child_process'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { expect, test } from 'vitest'
import { serverEnvironment } from './serverEnvironment.ts'

test.each([
  [['server.py'], true],
  [['-u', '-X', 'utf8', './server'], true],
  [['-m', 'beside'], false],
  [['-um', 'beside'], false],
  [['-c', 'import beside'], false],
])('of the files in its folder, python3 %j may import one: %s', (args, mayImport) => {
  const folder = tempFolder({ 'beside.py': '', 'server.py': 'import beside', server: 'import beside' })
  const env = serverEnvironment({ command: 'python3', args })
  const { status } = spawnSync('python3', args, { cwd: folder, env: { ...env, PATH: process.env.PATH } })
  expect(status === 0).toBe(mayImport)
})
