import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { fieldsOf } from '@larkspan/core/json/jsonFields.ts'
import type { PluginSetting } from '@larkspan/core/types/plugin.ts'
import { expect, onTestFinished, test } from 'vitest'
import { getAllExtra, getExtra, initConfig, setExtra } from '../../base/settings/store.ts'
import { stripSensitiveForWeakPersistence } from '../../base/settings/stripSecrets.ts'
import { listBackends } from '../backends/backendManager.ts'
import { mcpManager } from '../mcp/mcpManager.ts'
import { setPluginActive } from '../pluginChanges/activation.ts'
import { pluginHandlers } from '../pluginChanges/handlers.ts'
import { installFromDir } from '../pluginChanges/install.ts'
import { expandPlaceholders } from './expandPlaceholders.ts'
import { dependencyPath } from './folders.ts'
import { resolveMcpPlaceholders } from './placeholders.ts'
import { placeholderValues } from './placeholderValues.ts'
import { getPluginSettings, setPluginSettings } from './settings.ts'
import { addPlugin, freshProfile } from './testing/freshProfile.ts'
import { packageOf } from './testing/packages.ts'
import { runningPlugin } from './testing/runningPlugin.ts'

const settings: PluginSetting[] = [
  { key: 'net.port', title: '', type: 'number' },
  { key: 'net.urls', title: '', type: 'urlArray' },
  { key: 'net.pin', title: '', type: 'password' },
  { key: 'mode', title: '', type: 'select', options: [{ value: 1 }, { value: 2 }] },
]
const change = (patch: Record<string, unknown>) => pluginHandlers['plugins:setSettings']({ id: 'p', patch })

function withSchema() {
  const profile = freshProfile()
  addPlugin('p', { settings: [{ id: 'g', title: '', settings }] })
  return profile
}

test('changes are merged and announced', async () => {
  const { sent } = withSchema()
  await change({ net: { port: 1, urls: ['https://a'] }, mode: '2' })
  await change({ net: { urls: [] }, mode: null })
  expect(getPluginSettings('p')).toEqual({ net: { port: 1, urls: [] }, mode: null })
  expect(sent('pluginSettings:p:changed').at(-1)).toEqual(getPluginSettings('p'))
})

test.each([
  [{ mode: 1, net: { host: 'a' } }, '未知设置键 net.host'],
  [{ net: { port: '1' } }, 'net.port: 期望 number，得到 string'],
  [{ mode: 3 }, '期望 select 值之一（1, 2）'],
  [{ net: { urls: ['ftp://a'] } }, '数组元素必须为 http(s):// URL'],
])('%j is refused whole', async (patch, message) => {
  withSchema()
  expect(await change(patch)).toEqual({ ok: false, error: expect.stringContaining(message) })
  expect(getPluginSettings('p')).toEqual({})
})

test('without a schema, only what the manifest uses may be set', async () => {
  freshProfile()
  addPlugin('p', {
    backends: [{ type: 'process', command: 'run', args: ['--model={settings.board.model}'] }],
  })
  expect(await change({ board: { model: 'a' }, manualPath: '' })).toMatchObject({ ok: true })
  expect(await change({ toolchain: { active: { path: '/' } } })).toMatchObject({ ok: false })
})

test('a changed setting reaches the command line of an MCP server, which stays off and keeps its rules', async () => {
  freshProfile()
  const mcpServers = [{ name: 's', command: 'serve', args: ['{settings.key}'] }]
  addPlugin('p', { mcpServers }, false)
  await setPluginActive('p', true)
  const ofUser = { enabled: false, toolRules: [{ tool: 'write*', action: 'deny' }] }
  setExtra('mcpServers', [{ ...fieldsOf(getExtra('mcpServers')[0]), ...ofUser }])
  await change({ key: '4711' })
  expect(getExtra('mcpServers')).toMatchObject([{ id: 'plugin_p_s', args: ['4711'], ...ofUser }])

  await setPluginActive('p', false)
  await installFromDir(packageOf('p', { mcpServers }))
  await setPluginActive('p', true)
  expect(getExtra('mcpServers')).toMatchObject([{ id: 'plugin_p_s', ...ofUser }])
})

test('a password reaches an MCP server, but not the entry that the page and the agent show', async () => {
  freshProfile()
  onTestFinished(() => mcpManager.connectAll([]))
  const args = ['--pin={settings.net.pin}', '{settings.mode}']
  addPlugin(
    'p',
    { settings: [{ id: 'g', title: '', settings }], mcpServers: [{ name: 's', command: 'serve', args }] },
    false,
  )
  await setPluginActive('p', true)
  await change({ net: { pin: '4711' }, mode: '2' })
  expect(getExtra('mcpServers')).toMatchObject([{ args: ['--pin={settings.net.pin}', '2'] }])
  expect(mcpManager.listServers().map(({ config }) => config.args)).toEqual([['--pin=4711', '2']])
})

test("a command finds its dependency's program, which no argument can replace", () => {
  freshProfile()
  addPlugin('p', { dependencies: [{ name: 'open-ocd' }] })
  mkdirSync(dependencyPath('open-ocd'), { recursive: true })
  const values = placeholderValues('p', { 'bin:open-ocd': '/forged' })
  expect(expandPlaceholders('{bin:open-ocd}/run {bin:other}', values)).toBe(
    `${dependencyPath('open-ocd')}/run {bin:other}`,
  )
})

test.each([
  ['a default that nobody has saved', {}, '9600 fast true'],
  ['what the user has saved', { baud: 300, mode: 'slow', echo: false }, '300 slow false'],
  ['what the user has emptied', { baud: null, mode: '' }, '{settings.baud} {settings.mode} true'],
])('a command line reads what the form shows: %s', async (_, patch, expected) => {
  freshProfile()
  const settings: PluginSetting[] = [
    { key: 'baud', title: '', type: 'number', default: 9600 },
    { key: 'mode', title: '', type: 'string', default: 'fast' },
    { key: 'echo', title: '', type: 'boolean', default: true },
  ]
  addPlugin('p', { settings: [{ id: 'g', title: '', settings }] })
  await change(patch)
  const line = '{settings.baud} {settings.mode} {settings.echo}'
  expect(expandPlaceholders(line, placeholderValues('p'))).toBe(expected)
  expect(resolveMcpPlaceholders('p', line)).toBe(expected)
})

test('a toolchain is looked for at once where the settings say it is', async () => {
  const { home, sent } = freshProfile({ 'sdk/tool': '' })
  addPlugin('p', { detection: { validateFile: 'tool' } })
  await change({ manualPath: join(home, 'sdk') })
  expect(sent('toolchain:statusChanged')).toMatchObject([{ pluginId: 'p', detected: true }])
})

test("a setting that needs a restart restarts the plugin's own backend when it changes", async () => {
  const setting: PluginSetting = {
    key: 'mode',
    title: 'Mode',
    type: 'string',
    default: 'fast',
    restartRequired: true,
  }
  await runningPlugin({
    backends: [
      {
        type: 'process',
        command: process.execPath,
        args: ['-e', 'setInterval(() => {}, 1e3)', '{settings.mode}'],
      },
    ],
    settings: [{ id: 'g', title: 'G', settings: [setting] }],
  })
  const pids = [listBackends()[0]?.pid]
  for (const mode of ['fast', 'slow', 'slow']) {
    await pluginHandlers['plugins:setSettings']({ id: 'probe', patch: { mode } })
    pids.push(listBackends()[0]?.pid)
  }
  expect(pids).toEqual([pids[0], pids[0], pids[2], pids[2]])
  expect(pids[2]).not.toBe(pids[0])
})

test('a record holds 64 KiB and no prototype', () => {
  freshProfile()
  const ofBytes = (bytes: number) => ({ a: 'x'.repeat(bytes - '{"a":""}'.length) })
  expect(setPluginSettings('p', ofBytes(65_536)).ok).toBe(true)
  expect(setPluginSettings('p', ofBytes(65_537)).ok).toBe(false)
  expect(setPluginSettings('q', JSON.parse('{"__proto__":{"a":1}}')).settings?.a).toBeUndefined()
})

test('without a key store, a declared password is not written, whatever it is called and however it was sent', async () => {
  withSchema()
  await change({ net: { port: 1, pin: '4711' }, 'net.pin': '4711' })
  const { extra } = stripSensitiveForWeakPersistence({
    providers: [],
    activeProvider: null,
    extra: getAllExtra(),
  })
  expect(extra.pluginSettings).toEqual({ p: { net: { port: 1, pin: '' }, 'net.pin': '' } })
})

test('without a key store, saving a password says that it will not last', async () => {
  withSchema()
  initConfig(undefined)
  expect(await change({ net: { port: 1, pin: '' } })).not.toHaveProperty('losesPasswords')
  expect(await change({ net: { pin: '1234' } })).toMatchObject({ ok: true, losesPasswords: true })
})
