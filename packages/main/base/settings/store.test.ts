import { readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import type { Secrets } from '@larkspan/shell/types.ts'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { beforeEach, expect, test, vi } from 'vitest'
import { sendToPage } from '../events.ts'
import { getConfigPath } from '../folders.ts'
import * as store from './store.ts'

vi.mock('../events.ts')

const reversed = (bytes: Uint8Array) => Buffer.from(bytes).reverse()
const secrets: Secrets = {
  encrypt: (text) => reversed(Buffer.from(text)),
  decrypt: (bytes) => reversed(bytes).toString(),
}

function restart(keyStore?: Secrets) {
  store.flushConfigSave()
  store.initConfig(keyStore)
}

beforeEach(() => {
  vi.stubEnv('APPDATA', tempFolder({ 'Pelorand/': '' }))
  vi.mocked(sendToPage).mockClear()
  return store.flushConfigSave
})

test("the first start takes the system's language and keeps it", () => {
  vi.stubEnv('LC_ALL', 'de_DE.UTF-8')
  store.initConfig(undefined)
  vi.stubEnv('LC_ALL', 'zh_CN.UTF-8')
  restart()
  expect(store.getLanguage()).toBe('en')
})

test('a proxy that is stored without a mode keeps its addresses', () => {
  store.storeUnchecked('proxy', { httpProxy: 'http://proxy:8080' })
  expect(store.getExtra('proxy')).toMatchObject({ mode: 'system', httpProxy: 'http://proxy:8080' })
})

test('secrets survive a restart only where a key store protects them', () => {
  const extra = {
    accountToken: 'SECRET',
    brandNewPassword: 'SECRET',
    'mcp.oauth.x': 'SECRET',
    accountUser: { name: '林' },
    customModels: [{ id: 'm', apiKey: 'SECRET' }],
    mcpServers: [{ id: 's', env: { A: 'SECRET' } }],
    proxy: { httpProxy: 'http://me:SECRET@proxy:8080' },
    pluginSettings: { 'token-ring': { auth: [{ apiToken: 'SECRET', user: 'me' }] } },
  }
  store.initConfig(secrets)
  store.addProvider({ type: 'deepseek', apiKey: 'SECRET' })
  for (const [key, value] of Object.entries(extra)) store.storeUnchecked(key, value)
  restart(secrets)
  expect(store.getAllExtra()).toEqual(extra)

  rmSync(getConfigPath())
  store.initConfig(undefined)
  store.addProvider({ type: 'deepseek', apiKey: 'SECRET' })
  for (const [key, value] of Object.entries(extra)) store.storeUnchecked(key, value)
  store.flushConfigSave()
  expect(store.getExtra('accountToken')).toBe('SECRET')
  restart()
  expect(store.getProviders()).toEqual([{ type: 'deepseek', apiKey: '' }])
  expect(store.getAllExtra()).toEqual({
    accountUser: { name: '林' },
    customModels: [{ id: 'm', apiKey: '' }],
    mcpServers: [{ id: 's' }],
    proxy: { httpProxy: 'http://proxy:8080/' },
    pluginSettings: { 'token-ring': { auth: [{ apiToken: '', user: 'me' }] } },
  })
})

test('a damaged file is backed up and left alone for one run, which the page is told; the next run starts afresh', async () => {
  writeFileSync(getConfigPath(), 'damaged')
  expect(readFileSync(store.initConfig(undefined) ?? '', 'utf8')).toBe('damaged')
  store.flushConfigSave()
  await Promise.resolve()
  expect(sendToPage).toHaveBeenCalledOnce()
  for (const theme of ['dark', 'system']) {
    store.setTheme(theme)
    store.flushConfigSave()
  }
  expect(readFileSync(getConfigPath(), 'utf8')).toBe('damaged')
  expect(sendToPage).toHaveBeenCalledExactlyOnceWith('config:persistFailed', {
    message: store.getConfigPersistError(),
  })

  restart()
  store.setTheme('dark')
  restart()
  expect(store.getTheme()).toBe('dark')
  expect(readdirSync(dirname(getConfigPath()))).toEqual(['config.json', expect.stringMatching(/\.bak-\d+$/)])
})

test('an encrypted file outlasts any number of starts without its key', () => {
  store.initConfig(secrets)
  store.setTheme('dark')
  for (let run = 0; run < 3; run++) {
    restart()
    expect(store.areSettingsLocked()).toBe(true)
    store.setTheme('light')
  }
  restart(secrets)
  expect(store.areSettingsLocked()).toBe(false)
  expect(store.getTheme()).toBe('dark')
})
