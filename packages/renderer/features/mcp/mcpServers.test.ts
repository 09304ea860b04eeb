import { expect, test, vi } from 'vitest'
import { t } from '../../base/i18n/text.ts'
import { preferences } from '../../base/state/preferences.ts'
import { fakeCore } from '../../base/testing/fakeBridge.ts'
import { addServer, removeServer, splitArguments, summarize, toggleServer } from './mcpServers.ts'

vi.mock('../../base/bridge.ts', () => import('../../base/testing/fakeBridge.ts'))

test('quick changes compose, and one that is refused costs only itself', async () => {
  const toolRules = [{ tool: '*', action: 'ask' }]
  preferences.setState({ mcpServers: [{ id: 'a', name: 'a', toolRules }, { command: 'old' }] })
  fakeCore.answer('config:set', ({ value }) =>
    value.at(-1).name === 'bad' ? { ok: false, error: 'no' } : { ok: true },
  )
  const add = (name: string) => addServer({ name, type: 'stdio', command: 'x', autoApprove: false })

  const answers = await Promise.all([add('bad'), add('b'), add('b'), toggleServer('a'), removeServer('old')])
  expect(answers.map((answer) => answer.ok || answer.error)).toEqual([
    'no',
    true,
    t('mcp.form.duplicate', { name: 'b' }),
    true,
    true,
  ])
  expect(preferences.getState().mcpServers).toMatchObject([
    { name: 'a', enabled: false, toolRules },
    { name: 'b', enabled: true },
  ])
})

test.each([
  ['  -y  server ', ['-y', 'server']],
  ['server "/My Projects" --log="C:\\a b\\c.log" ""', ['server', '/My Projects', '--log=C:\\a b\\c.log', '']],
  ['a 5" disk', ['a', '5"', 'disk']],
  ['"C:\\My Tools\\" --x "y"', ['C:\\My Tools\\', '--x', 'y']],
  ['--c {"a": [1, "}\\" b"]} [x]*.js', ['--c', '{"a": [1, "}\\" b"]}', '[x]*.js']],
  ['{a b', ['{a', 'b']],
  [' ', []],
])('the arguments %j', (line, words) => {
  expect(splitArguments(line)).toEqual(words)
  expect(splitArguments(summarize({ command: 'run', args: words }).target)).toEqual(['run', ...words])
})
