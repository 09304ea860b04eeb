import { expect, test } from 'vitest'
import { say } from '../../base/say.ts'
import { setExtra } from '../../base/settings/store.ts'
import { pluginManager } from '../plugins/manager.ts'
import { freshProfile, manifestOf } from '../plugins/testing/freshProfile.ts'
import { digestOf, serve, zipOf } from '../plugins/testing/packages.ts'
import { installPluginFromMarket, readMarket } from './market.ts'

const zip = await zipOf({ 'plugin.json': JSON.stringify(manifestOf('probe')) })

async function openMarket(change: object) {
  const entry = { id: 'probe', downloadUrl: '/probe.zip', sha256: digestOf(zip).toUpperCase(), ...change }
  setExtra(
    'accountApiBase',
    `${await serve({ 'probe.zip': zip, 'api/plugins': JSON.stringify({ plugins: [null, entry] }) })}/api`,
  )
}

test('a listed plugin is downloaded and installed, off', async () => {
  const { sent } = freshProfile()
  expect(await installPluginFromMarket('probe')).toEqual({ ok: false, error: say('market.noAddress') })
  await openMarket({})
  expect(await installPluginFromMarket('probe')).toMatchObject({
    ok: true,
    plugin: { id: 'probe', active: false },
  })
  expect([...new Set(sent('plugins:installProgress').map(({ phase }) => phase))]).toEqual([
    'download-plugin',
    'install',
    'done',
  ])
})

test('a market that is away is called so, not empty', async () => {
  freshProfile()
  setExtra('accountApiBase', `${await serve({})}/api`)
  const error = say('market.unreachable')
  expect(await installPluginFromMarket('probe')).toEqual({ ok: false, error })
  expect(await readMarket()).toMatchObject({ error })
})

test.each([
  ['another host', { downloadUrl: 'http://127.0.0.2/probe.zip' }, say('market.badUrl')],
  ['a path that climbs', { downloadUrl: '/files/../probe.zip' }, say('market.badUrl')],
  [
    'a path that looks like a host',
    { downloadUrl: '//127.0.0.2/probe.zip' },
    say('market.httpStatus', { status: 404 }),
  ],
  ['a redirect', { downloadUrl: '/moved' }, say('market.httpStatus', { status: 302 })],
  ['no digest', { sha256: undefined }, say('market.noDigest')],
  [
    'a wrong digest',
    { sha256: 'abc' },
    say('plugins.dependency.wrongDigest', { expected: 'abc', actual: digestOf(zip).slice(0, 12) }),
  ],
])('nothing is installed from an entry with %s', async (_what, change, error) => {
  freshProfile()
  await openMarket(change)
  expect(await installPluginFromMarket('probe')).toEqual({ ok: false, error })
  expect(pluginManager.list()).toEqual([])
})
