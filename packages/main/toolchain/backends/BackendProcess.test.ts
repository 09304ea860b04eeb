import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { PluginBackend } from '@larkspan/core/types/plugin.ts'
import { isAlive } from '@larkspan/system/processes.ts'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { BackendProcess, type BackendProcessOptions } from './BackendProcess.ts'
import { getFreePort, tcpProbe } from './ports.ts'

vi.mock('../../base/settings/store.ts', () => ({ getLanguage: () => 'zh-CN' }))
// On a busy machine the system takes longer to say who listens than the program waits for it.
vi.mock('@larkspan/system/runProcess.ts', async (load) => {
  const { runProcess } = await load<typeof import('@larkspan/system/runProcess.ts')>()
  return { runProcess: (program: string, args: string[]) => runProcess(program, args) }
})

const SERVE =
  "require('net').createServer((s) => s.on('error', () => {})).listen(+process.argv.at(-1), '127.0.0.1')"
const IDLE = 'setInterval(() => {}, 1000)'

function supervise(
  script: string,
  declared: Partial<PluginBackend> = {},
  options: Partial<BackendProcessOptions> = {},
) {
  const args = ['-e', script, '--']
  const def: PluginBackend = { type: 'grpc', command: process.execPath, args, port: 0, ...declared }
  const pidfilePath = join(tempFolder(), 'backend.pid')
  const states: string[] = []
  const backend = new BackendProcess({
    pluginId: 'demo',
    backendId: 'default',
    def,
    pidfilePath,
    resolve: async () => def,
    downloadDeps: async () => false,
    emit: ({ state }) => states.push(state),
    logSink: () => {},
    ...options,
  })
  onTestFinished(() => backend.stop())
  return { backend, def, pidfilePath, states, pid: () => backend.getStatus().pid! }
}

async function serveElsewhere() {
  const port = await getFreePort()
  const server = spawn(process.execPath, ['-e', SERVE, String(port)])
  onTestFinished(() => void server.kill())
  await expect.poll(() => tcpProbe(port, 1000)).toBe(true)
  return { port, server }
}

test('two callers share one launch, and a stop leaves neither process nor pidfile', async () => {
  const { backend, pidfilePath, states, pid } = supervise(SERVE)
  await Promise.all([backend.start(), backend.start()])
  expect(backend.getStatus()).toMatchObject({ state: 'ready', owned: true })
  expect(readFileSync(pidfilePath, 'utf8')).toMatch(new RegExp(`^${pid()}\t\\d+$`))
  await backend.stop()
  expect(states).toEqual(['starting', 'ready', 'stopping', 'stopped'])
  expect([isAlive(pid()), existsSync(pidfilePath)]).toEqual([false, false])
})

test('a daemon that its launcher left behind is found, relaunched when it has died, and ended', async () => {
  const launcher = `require('child_process').spawn(process.execPath, ['-e', ${JSON.stringify(SERVE)}, process.argv.at(-1)], { detached: true, stdio: 'ignore' }).unref()`
  const { backend, pid } = supervise(launcher)
  await backend.start()
  const first = pid()
  process.kill(first, 'SIGKILL')
  await expect.poll(() => tcpProbe(backend.getStatus().port!, 1000)).toBe(false)
  await backend.start()
  expect([backend.getStatus().state, pid() === first, isAlive(pid())]).toEqual(['ready', false, true])
  await backend.stop()
  expect(isAlive(pid())).toBe(false)
})

test('a relaunch that fails is tried again after a pause', async () => {
  const broken = join(tempFolder(), 'broken')
  const script = `if (require('fs').existsSync(${JSON.stringify(broken)})) { require('fs').rmSync(${JSON.stringify(broken)}); process.exit(1) } ${SERVE}`
  const { backend, pid } = supervise(script)
  await backend.start()
  writeFileSync(broken, '')
  process.kill(pid(), 'SIGKILL')
  await expect
    .poll(() => backend.getStatus())
    .toMatchObject({ state: 'ready', error: '崩溃重启中（1/3，1000ms 后）' })
})

test('a running service is used and never killed; when it ends, the backend launches its own', async () => {
  const { port, server } = await serveElsewhere()
  const { backend } = supervise(SERVE, { port })
  await backend.start()
  await backend.stop()
  await backend.start()
  expect(backend.getStatus()).toMatchObject({ state: 'ready', owned: false, pid: server.pid })
  server.kill()
  await once(server, 'exit')
  await expect.poll(() => backend.getStatus()).toMatchObject({ state: 'ready', owned: true })
})

test('a stranger on the port of a launched program is not taken for its daemon', async () => {
  const { port, server } = await serveElsewhere()
  const { backend } = supervise(IDLE, { type: 'process', readiness: { kind: 'tcp' }, port })
  await backend.start()
  await backend.stop()
  expect(isAlive(server.pid!)).toBe(true)
})

const refuse = () => Promise.reject(new Error('no'))
const failures: [
  what: string,
  script: string,
  Partial<PluginBackend>,
  Partial<BackendProcessOptions>,
  error: string,
][] = [
  ['a port that never opens', IDLE, { readiness: { timeoutMs: 200 } }, {}, '启动超时（200ms），端口'],
  [
    'a program that ends at once',
    '',
    { type: 'process', readiness: { timeoutMs: 200 }, command: 'true' },
    {},
    '进程未存活',
  ],
  [
    'a death during the handshake',
    `${SERVE}.on('connection', () => setTimeout(process.exit, 100))`,
    {},
    { onReady: () => new Promise(() => {}) },
    '握手期间退出',
  ],
  ['a refused handshake', SERVE, {}, { onReady: refuse }, '就绪握手失败: no'],
  ['a program that cannot be started', '', { command: '/no/such/program' }, {}, '启动失败: '],
  [
    'a download that throws',
    '',
    {},
    { resolve: async () => undefined, downloadDeps: refuse },
    '依赖下载失败',
  ],
]
for (const [what, script, def, options, error] of failures) {
  test(`${what} fails the start and leaves nothing running`, async () => {
    const { backend, pid, pidfilePath } = supervise(script, def, options)
    await backend.start()
    expect(backend.getStatus()).toMatchObject({ state: 'failed', error: expect.stringContaining(error) })
    expect([isAlive(pid()), existsSync(pidfilePath)]).toEqual([false, false])
  })
}

test('right after a failure only a restart launches again', async () => {
  const onReady = vi.fn(async () => {}).mockImplementationOnce(refuse)
  const { backend } = supervise(SERVE, {}, { onReady })
  await backend.start()
  await backend.start()
  expect(backend.getStatus().logs?.at(-1)).toContain('崩溃冷却中')
  await Promise.all([backend.stop(), backend.start()])
  expect(backend.getStatus().state).toBe('ready')
})

test('a clock that was set back since a failure keeps no backend from starting', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'performance'] })
  onTestFinished(() => void vi.useRealTimers())
  const onReady = vi.fn(async () => {}).mockImplementationOnce(refuse)
  const { backend } = supervise(SERVE, {}, { onReady })
  await backend.start()
  vi.advanceTimersByTime(60_000)
  vi.setSystemTime(0)
  await backend.start()
  expect(backend.getStatus().state).toBe('ready')
})

test('a stop ends a handshake that never answers, and calls off a start that has not begun', async () => {
  const shaking = Promise.withResolvers<void>()
  const onReady = () => new Promise<void>(() => shaking.resolve())
  const { backend, pid, states } = supervise(SERVE, {}, { onReady })
  const start = backend.start()
  await shaking.promise
  await Promise.all([start, backend.stop()])
  await Promise.all([backend.start(), backend.stop()])
  expect(states).toEqual(['starting', 'stopping', 'stopped'])
  expect(isAlive(pid())).toBe(false)
})

test('the log shows the declared arguments, not what was filled in', async () => {
  const resolve = async () => ({ ...def, args: ['-e', SERVE, '--', 'hunter2', '--port', '1'] })
  const { backend, def } = supervise('', { args: ['{settings.password}'] }, { resolve })
  await backend.start()
  expect(backend.getStatus().state).toBe('ready')
  expect(backend.getStatus().logs?.join()).toMatch(/^(?!.*hunter2).*\{settings\.password\}/s)
})
