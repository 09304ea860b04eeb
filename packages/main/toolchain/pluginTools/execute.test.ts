import { join } from 'node:path'
import type { CliBlock, PluginTool } from '@larkspan/core/types/plugin.ts'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { expect, test } from 'vitest'
import { readAnswer } from '../../base/tools/testing/readAnswer.ts'
import { addPlugin, freshProfile } from '../plugins/testing/freshProfile.ts'
import { execute } from './execute.ts'

const cli = (name: string, script: string, rest: CliBlock = {}): PluginTool => ({
  name,
  transport: 'cli',
  cli: { command: ['sh', '-c', script], ...rest },
})
const internal = (service: string, method: string): PluginTool => ({
  name: method,
  transport: 'internal',
  internal: { service, method },
})

function turnWithPlugins() {
  const { sent } = freshProfile()
  addPlugin('esp', { tools: [cli('build_app', 'echo the short one')] })
  addPlugin('off', { tools: [cli('run', 'true')] }, false)
  addPlugin('esp-idf', {
    tools: [
      cli('build_app', 'echo {target} {defaultPort}'),
      cli('run_test', 'echo 9 passed, 1 failed as expected'),
      cli('flash', 'echo writing; exit 2', { stream: true }),
      cli('draw', 'printf "{pixels}" > {file}; exit {code}', { imageOutput: '{file}' }),
      cli('console', 'true', { pty: true }),
      cli('wait', 'exec sleep 60', { timeoutMs: 1 }),
      cli('log', 'printf %0300000d 0', { maxOutput: 500_000 }),
      internal('arduinoCli', 'compile'),
      internal('arduinoCli', 'explode'),
      internal('toolchain', 'status'),
      { name: 'ask', transport: 'mcp', mcp: { server: 'docs', tool: 'ask' } },
      { name: 'bare', transport: 'http' },
    ],
  })
  const scope = { workspacePath: tempFolder(), projectPath: '', fqbn: 'arduino:avr:uno', port: 'COM3' }
  const run = (name: string, args = {}) =>
    execute(name, args, { scope, signal: new AbortController().signal })
  const call = async (name: string, args?: object) => readAnswer(name, await run(name, args))
  return { run, call, scope, sent }
}

test.each([
  ['plugin_esp-idf_build_app', 'OK (exit 0):\nc3 COM3'],
  ['plugin_esp-idf_run_test', 'OK (exit 0):\n9 passed, 1 failed as expected'],
  ['plugin_x', 'Error: 无法解析插件工具名 plugin_x'],
  ['plugin_off_run', 'Error: 插件 off 未声明工具 run'],
  ['plugin_esp-idf_bare', 'Error: 插件 esp-idf 的工具 bare 声明 transport http 但缺少 http 字段'],
  [
    'plugin_esp-idf_explode',
    'Error: 宿主未注册 internal 标准服务 arduinoCli.explode。可用服务：arduinoCli, toolchain, serialport, serialLog, state, skills, pluginDev',
  ],
  ['plugin_esp-idf_status', expect.stringMatching(/^未检测到工具链/)],
  ['plugin_esp-idf_ask', expect.stringMatching(/^Error: 插件 esp-idf 未声明 MCP 服务器 "docs"/)],
  ['plugin_esp-idf_console', expect.stringMatching(/^\(已在终端打开: /)],
])('the answer of %s', async (name, answer) => {
  expect(await turnWithPlugins().call(name, { target: 'c3' })).toEqual(answer)
})

test('a command that has timed out says so, and would again', async () => {
  const answer = { text: 'Error: 命令超时（1ms），已终止', failed: true, isLasting: true }
  expect(await turnWithPlugins().run('plugin_esp-idf_wait')).toEqual(answer)
})

test('the agent cannot build a folder outside the workspace', async () => {
  const sketch_path = tempFolder()
  expect(await turnWithPlugins().call('plugin_esp-idf_compile', { sketch_path })).toBe(
    `Error: Project path not found: ${sketch_path}`,
  )
})

test('a streamed tool reports as a build, and only a success refreshes the explorer', async () => {
  const { call, scope, sent } = turnWithPlugins()
  await call('plugin_esp-idf_flash')
  const [{ buildId }] = sent('compile:onOutput')
  const build = { buildId, projectPath: scope.projectPath, isAgents: true }
  expect(buildId).toBeTruthy()
  expect(sent('compile:onOutput')).toEqual([
    { type: 'stdout', line: 'writing\n', ...build },
    { done: true, ok: false, ...build },
  ])
  expect(sent('compile:onComplete')).toMatchObject([{ success: false, operation: 'upload', ...build }])
  expect(sent('project:fsChanged')).toEqual([])
  await call('plugin_esp_build_app')
  expect(sent('project:fsChanged')).toHaveLength(1)
})

test('an image is shown when the tool has succeeded and the file is not empty', async () => {
  const { run, scope } = turnWithPlugins()
  const draw = (pixels: string, code: number) => run('plugin_esp-idf_draw', { file: 'a.png', pixels, code })
  expect(await draw('png', 0)).toMatchObject({
    render: { kind: 'image', path: join(scope.workspacePath, 'a.png') },
  })
  expect(await draw('png', 1)).toEqual({ text: expect.stringMatching(/^FAILED/), failed: true })
  expect(await draw('%s', 0)).toEqual({ text: expect.stringMatching(/^OK/), failed: false })
})

test('of a very long answer the model gets both ends, and where all of it stands', async () => {
  const text = await turnWithPlugins().call('plugin_esp-idf_log')
  expect(text).toMatch(/^OK .*tool-outputs.*0$/s)
  expect(text.length).toBeLessThan(101_000)
})
