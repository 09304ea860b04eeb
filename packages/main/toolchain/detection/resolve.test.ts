import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { ARDUINO_PLUGIN_ID as ARDUINO } from '@larkspan/core/types/plugin.ts'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { beforeEach, expect, test } from 'vitest'
import { setWorkspacePath } from '../../base/settings/store.ts'
import { changeEntry } from '../plugins/registry.ts'
import { addPlugin, freshProfile } from '../plugins/testing/freshProfile.ts'
import { toolchainHandlers } from './handlers.ts'
import { resolveActiveToolchainId, resolveActiveToolchainInfo } from './resolve.ts'

const descriptor = (fields: object) => ({ '.pelorand.json': JSON.stringify(fields) })
const deep = (levels: number) => ({ [`${'a/'.repeat(levels)}x.INO`]: '' })

beforeEach(() => {
  freshProfile()
  addPlugin(ARDUINO)
  const capabilities = { compile: null }
  addPlugin('notes', { projectDetection: { markers: [{ file: '*.ioc' }, { file: 'main.py' }] } })
  addPlugin('cube', { capabilities, projectDetection: { markers: [{ file: '*.ioc', contains: 'Mcu' }] } })
  addPlugin('sleeping', { capabilities, projectDetection: { markers: [{ file: 'conf/west.yml' }] } }, false)
  addPlugin('chosen', {}, false)
})

test.each<[string, Record<string, string>, string | null]>([
  ['the older name', descriptor({ toolchain: 'arduino-cli' }), ARDUINO],
  ['a product', descriptor({ toolchain: 'none', projectType: 'product' }), ARDUINO],
  ['no toolchain', { ...descriptor({ toolchain: 'none' }), 'a.ino': '' }, null],
  ['bound to a plugin that is off', { ...descriptor({ toolchain: 'chosen' }), 'a.ino': '' }, null],
  ['a damaged descriptor', { '.pelorand.json': '{', 'a.ino': '' }, ARDUINO],
  ["a plugin's marker before a sketch", { 'Board.IOC': 'Mcu=1', 'a.ino': '' }, 'cube'],
  ['a marker without its text', { 'Board.ioc': '' }, null],
  ['a sketch eight levels down', deep(8), ARDUINO],
  ['a sketch nine levels down', deep(9), null],
  ['sketches that are no sources', { 'build/a.ino': '', '.git/a.ino': '' }, null],
])('%s', async (_, files, expected) => {
  expect(await resolveActiveToolchainId(tempFolder(files))).toBe(expected)
})

test('a name may fit a pattern in any way, and one with many stars keeps nobody waiting', async () => {
  const patterns = ['*?'.repeat(14) + '=', '*a'.repeat(20_000), '*_*o?y.b*d']
  const markers = patterns.map((file) => ({ file }))
  addPlugin('stars', { capabilities: { compile: null }, projectDetection: { markers } })
  const project = tempFolder({ 'main_program_of_this_example_for_everybody.BOARD': '' })
  expect(await resolveActiveToolchainId(project)).toBe('stars')
})

test("plugins that would serve if they were on are named, the descriptor's first", async () => {
  const project = tempFolder({ ...descriptor({ toolchain: 'chosen' }), 'conf/west.yml': '' })
  expect(await resolveActiveToolchainInfo(project)).toMatchObject({
    toolchain: null,
    needsToolchain: true,
    inactiveMatches: [{ pluginId: 'chosen' }, { pluginId: 'sleeping' }],
  })
})

test('a plugin for a type of project is named for one while no project may switch it on', async () => {
  addPlugin('crates', { capabilities: { compile: null }, activation: { projectTypes: ['rust'] } }, false)
  changeEntry('crates', { refusal: 'switchedOff' })
  const { inactiveMatches } = await resolveActiveToolchainInfo(tempFolder({ 'Cargo.toml': '' }))
  expect(inactiveMatches).toMatchObject([{ pluginId: 'crates', isDeclined: false }])
})

test('a project is built when the plugin that it names or that recognises it builds, and else run', async () => {
  addPlugin('builder', { capabilities: { compile: null } })
  addPlugin('helper', { projectTypes: [{ id: 'script' }] })
  const isBuilt = async (files: Record<string, string>) =>
    (await resolveActiveToolchainInfo(tempFolder(files))).needsToolchain
  const named = ['builder', 'helper', 'gone', 'none'].map((toolchain) => isBuilt(descriptor({ toolchain })))
  expect(await Promise.all(named)).toEqual([true, false, false, false])
  expect(await isBuilt({ 'main.py': '' })).toBe(false)
  expect(await isBuilt({ 'a.ioc': 'Mcu' })).toBe(true)
})

test.each<[id: string, key: string | undefined, needs: string[]]>([
  ['chip', 'fqbn', ['needsBoard']],
  ['board', undefined, ['needsBoard']],
  ['com', 'port', ['needsPort']],
  ['port', undefined, ['needsPort']],
  ['port', 'probe', []],
])('a toolchain whose panel has the selector "%s" with the key %s: %j', async (id, key, needs) => {
  const source = { transport: 'cli' as const }
  addPlugin('cube', { devicePanel: { id: 'panel', selectors: [{ id, key, title: id, source }] } })
  const { toolchain } = await resolveActiveToolchainInfo(tempFolder(descriptor({ toolchain: 'cube' })))
  expect(toolchain).toMatchObject({
    needsBoard: needs.includes('needsBoard'),
    needsPort: needs.includes('needsPort'),
  })
})

async function bind(files: Record<string, string>, pluginId: string) {
  const projectPath = tempFolder(files)
  setWorkspacePath(projectPath)
  const result = await toolchainHandlers['toolchain:set']({ projectPath, pluginId })
  const contents = readdirSync(projectPath, { withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map(({ name }) => readFileSync(join(projectPath, name), 'utf8'))
  return { result, contents }
}

test('binding keeps what the descriptor holds', async () => {
  const { result, contents } = await bind(descriptor({ version: 2, mine: [1] }), 'cube')
  expect(result).toMatchObject({ ok: true, info: { toolchain: { pluginId: 'cube', source: 'descriptor' } } })
  expect(JSON.parse(contents[0]!)).toEqual({ version: 2, mine: [1], toolchain: 'cube' })
})

test('a damaged descriptor is kept beside the new one, and an unreadable one is left alone', async () => {
  expect((await bind({ '.pelorand.json': '{"projectType":' }, 'cube')).contents).toEqual([
    expect.stringContaining('cube'),
    '{"projectType":',
  ])
  expect((await bind({ '.pelorand.json/': '' }, 'cube')).result).toEqual({
    ok: false,
    error: '保存工具链失败',
  })
})

test('nothing is bound to a plugin that is off, nor outside the workspace', async () => {
  expect(await bind({}, 'chosen')).toMatchObject({ result: { ok: false }, contents: [] })
  const projectPath = tempFolder({ 'a.ioc': 'Mcu' })
  expect((await toolchainHandlers['toolchain:set']({ projectPath, pluginId: 'cube' })).ok).toBe(false)
  expect((await toolchainHandlers['toolchain:resolve']({ projectPath })).toolchain?.source).toBe('default')
})
