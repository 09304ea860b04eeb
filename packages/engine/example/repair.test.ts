import { execFile } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { startModelServer } from '@larkspan/model-server/startModelServer.ts'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { expect, test } from 'vitest'

const program = join(import.meta.dirname, 'repair.ts')
const ANSWER = 'add() subtracted. 已修复 ✅'

test('the README shows the program as it is', () => {
  const readme = readFileSync(join(import.meta.dirname, '../README.md'), 'utf8')
  expect(readme).toContain(readFileSync(program, 'utf8'))
})

test.each(['openai', 'claude'])('the program repairs a failing test over %s', async (type) => {
  const folder = tempFolder({
    'add.mjs': 'export const add = (a, b) => a - b',
    'add.test.mjs': `import { add } from './add.mjs'; if (add(1, 2) !== 3) throw new Error('wrong sum')`,
  })
  await using server = await startModelServer([
    { think: 'First a look around.', calls: [{ name: 'list_files' }, { name: 'run_test' }] },
    { calls: [{ name: 'read_file', args: { file_path: 'add.mjs' } }] },
    { calls: [{ name: 'edit_file', args: { file_path: 'add.mjs', old_string: '-', new_string: '+' } }] },
    { calls: [{ name: 'run_test' }] },
    { say: ANSWER },
  ])
  const env = { ...process.env, API_KEY: 'key', APPDATA: tempFolder() }
  const { stdout } = await promisify(execFile)(process.execPath, [program, folder, server.url, type], { env })

  expect(readFileSync(join(folder, 'add.mjs'), 'utf8')).toBe('export const add = (a, b) => a + b')
  expect(stdout.split(ANSWER)).toHaveLength(2)
  // The mark up to which the service caches moves along.
  const withoutMark = (key: string, value: unknown) => (key === 'cache_control' ? undefined : value)
  const requests = server.requests.map(({ body }) => JSON.parse(JSON.stringify(body.messages, withoutMark)))
  expect(requests).toHaveLength(5)
  for (const [index, earlier] of requests.slice(0, -1).entries())
    expect(requests[index + 1]?.slice(0, earlier.length)).toEqual(earlier)
  expect(JSON.stringify(requests.at(-1))).toMatch(
    /add\.test\.mjs.*TEST FAILED.*wrong sum.*a - b.*TEST PASSED/,
  )
})
