import { isAlive } from '@larkspan/system/processes.ts'
import { expect, test } from 'vitest'
import { installFromDir } from '../pluginChanges/install.ts'
import { packageOf } from '../plugins/testing/packages.ts'
import { runningPlugin, toolsOf } from '../plugins/testing/runningPlugin.ts'
import { KconfigProtocol } from './KconfigProtocol.ts'

const SCRIPT = `
const methods = {
  pid: () => ({ result: process.pid }),
  echo: (params) => ({ method: 'echo', result: params.text }),
  refuse: () => ({ error: { message: 'no' } }),
  die: () => {
    console.error('SyntaxError: no drawer')
    process.exit(1)
  },
  flood: () => process.stdout.write('x'.repeat(1e6), methods.flood),
}
console.log('starting')
require('readline').createInterface(process.stdin).on('line', (line) => {
  const { id, method, params } = JSON.parse(line)
  if (methods[method]) console.log(JSON.stringify({ id, ...methods[method](params) }))
})`
const MANIFEST = {
  backends: [{ type: 'stdio' as const, command: process.execPath, args: ['{pluginDir}/backend.cjs'] }],
  tools: toolsOf('backend', {
    ...Object.fromEntries(
      ['pid', 'echo', 'refuse', 'die', 'hang', 'flood'].map((method) => [method, { method }]),
    ),
    late: { method: 'hang', timeoutMs: 1 },
  }),
}

test('requests share one process, and a failure ends its own request only', async () => {
  const { call } = await runningPlugin(MANIFEST, { 'backend.cjs': SCRIPT })
  const text = `${'板'.repeat(50_000)}\u2028`
  const [pid, ...others] = await Promise.all([
    call('pid'),
    call('late'),
    call('refuse'),
    call('echo', { text }),
    call('pid'),
  ])
  expect(others).toEqual(['Error: stdio 后端请求超时（1ms）', 'Error: no', text, pid])

  expect(await Promise.all([call('die'), call('echo', { text })])).toEqual(
    Array(2).fill('Error: stdio 后端已退出\nSyntaxError: no drawer'),
  )
  expect(await call('echo', { text: 'back' })).toBe('back')
})

test('one that prints without end is ended, and the next request starts it again', async () => {
  const { call } = await runningPlugin(MANIFEST, { 'backend.cjs': SCRIPT })
  const pid = Number(await call('pid'))
  expect(await call('flood')).toContain('128 MB')
  await expect.poll(() => isAlive(pid)).toBe(false)
  // Its end may be heard a moment later.
  await expect.poll(() => call('echo', { text: 'back' })).toBe('back')
})

test('a program that does not exist is named', async () => {
  const backends = [{ type: 'stdio' as const, command: 'pyhton3' }]
  const { call } = await runningPlugin({ backends, tools: toolsOf('backend', { find: { method: 'find' } }) })
  expect(await call('find')).toBe('Error: stdio 后端错误: 无法解析可执行文件 pyhton3')
})

test('another project and an update each end the process', async () => {
  const { call } = await runningPlugin(MANIFEST, { 'backend.cjs': SCRIPT })
  const first = Number(await call('pid'))
  const waiting = call('hang')
  const second = Number(await call('pid', { projectPath: '/other' }))
  expect(await waiting).toBe('Error: stdio 后端已停止')
  await expect.poll(() => isAlive(first)).toBe(false)

  await installFromDir(
    packageOf('probe', MANIFEST, { 'backend.cjs': SCRIPT.replace('params.text', '"new"') }),
  )
  expect(isAlive(second)).toBe(false)
  expect(await call('echo')).toBe('new')
})

test('the kconfig server: neither its greeting nor a late answer is taken for the answer to another request', async () => {
  const written: unknown[] = []
  const server = new KconfigProtocol((json) => written.push(JSON.parse(json)))
  const set = server.request('set_values', { symbol: 'CONFIG_LED', value: 2 }, 20_000)
  server.receive({ values: { LED: 1, CONFIG_BAUD: 9600 }, visible: { LED: true, BAUD: true } })
  await expect.poll(() => written).toHaveLength(1)
  server.receive({ values: { LED: 2 }, visible: { BAUD: false } })
  expect(await set).toMatchObject({ values: { LED: 2 } })

  await expect(server.request('load', {}, 1)).rejects.toThrow('请求超时')
  const save = server.request('save', {}, 20_000)
  await expect.poll(() => written).toHaveLength(3)
  server.receive({ values: {} })
  server.receive({ error: ['full', 'locked'] })
  await expect(save).rejects.toThrow('full; locked')

  expect(written).toEqual([
    { version: 2, set: { LED: '2' } },
    { version: 2, load: null },
    { version: 2, save: null },
  ])
  expect(await server.request('init', {}, 1)).toMatchObject({ visible: { LED: true, BAUD: false } })
  expect(await server.request('get_values', { symbol: 'BAUD' }, 1)).toEqual({ symbol: 'BAUD', value: 9600 })
})
