import { generateKeyPairSync, hash, sign } from 'node:crypto'
import { existsSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { buffer } from 'node:stream/consumers'
import { runProcess } from '@larkspan/system/runProcess.ts'
import { localServer } from '@larkspan/system/testing/localServer.ts'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { writeStoredFile } from '@larkspan/system/writeStoredFile.ts'
import { create } from 'tar'
import { expect, test } from 'vitest'
import { appRoot, getUserDataPath } from '../../base/folders.ts'
import { say } from '../../base/say.ts'
import { setExtra } from '../../base/settings/store.ts'
import { freshProfile } from '../../toolchain/plugins/testing/freshProfile.ts'
import { Updater } from './Updater.ts'

const OWN = '1.10.0'
const ours = generateKeyPairSync('ed25519')
const newUpdater = () =>
  new Updater(OWN, () => String(ours.publicKey.export({ type: 'spki', format: 'pem' })))

/** A feed with one release, whose program is this script. */
async function offer({
  version = '99.0.0',
  script = 'console.log("new version")',
  key = ours.privateKey,
  sha256 = '',
}) {
  const { sent } = freshProfile()
  const archive = await buffer(
    create({ gzip: true, cwd: tempFolder({ 'scripts/start.mjs': script }) }, ['scripts']),
  )
  sha256 ||= hash('sha256', archive)
  const manifest = JSON.stringify({
    version,
    notes: [{ note: 'old' }, { note: ' new ' }],
    url: 'package',
    sha256,
  })
  const feed = JSON.stringify({
    manifest,
    signature: sign(null, Buffer.from(manifest), key).toString('base64'),
  })
  const { url } = await localServer(({ path }) => ({ body: path === '/feed' ? feed : archive }))
  setExtra('updateFeedUrl', `${url}/feed`)

  const folder = join(getUserDataPath(), 'updates')
  return {
    updater: newUpdater(),
    lastStatus: () => sent('update:status').at(-1),
    left: () => (existsSync(folder) ? readdirSync(folder) : []),
  }
}

async function checkAndQuit(updater: Updater) {
  await updater.check()
  await updater.download()
  await updater.stop()
}

/** What the launcher prints when it is asked to start the installed version. */
async function nextStart(): Promise<string> {
  const script = `console.log(await (await import('./scripts/startUpdate.mjs')).startUpdate([]) ?? 'old version')`
  const run = await runProcess(process.execPath, ['--input-type=module', '-e', script], { cwd: appRoot })
  return run.ok ? run.stdout : run.error
}

test('a signed release is installed on quitting, and is the one that starts next', async () => {
  const { updater, lastStatus } = await offer({})
  await checkAndQuit(updater)
  expect(lastStatus()).toEqual({ status: 'downloaded', version: '99.0.0', notes: 'new' })
  expect(await nextStart()).toMatch(/^Version 99\.0\.0 runs, .*installed\.json.*\nnew version\n0\n$/)
})

test('a release that cannot start gives way to the update before it, and the user is told', async () => {
  const { updater, lastStatus, left } = await offer({
    script: 'process.exit(process.argv.includes("--prepare") ? 0 : 1)',
  })
  await checkAndQuit(updater)
  writeStoredFile(
    join(getUserDataPath(), 'updates', OWN, 'scripts', 'start.mjs'),
    'console.log("the one before")',
  )
  expect(await nextStart()).toMatch(/\nthe one before\n0\n$/)

  await checkAndQuit(newUpdater())
  expect(lastStatus()).toEqual({ status: 'error', message: say('update.didNotStart', { version: '99.0.0' }) })
  expect(left()).not.toContain('99.0.0')
  expect(await nextStart()).toMatch(/^Version .*\nthe one before\n0\n$/)
})

test.each([
  [
    'a stranger’s signature',
    { key: generateKeyPairSync('ed25519').privateKey },
    'error',
    say('update.badSignature'),
  ],
  ['another package than the signed one', { sha256: '0'.repeat(64) }, 'error', '000000000000'],
  ['a package that cannot get ready', { script: 'throw "no room"' }, 'error', 'no room'],
  ['an older version', { version: '1.9.0' }, 'up-to-date', '1.9.0'],
])('%s changes nothing', async (_, release, status, message) => {
  const { updater, lastStatus, left } = await offer(release)
  await checkAndQuit(updater)
  expect(lastStatus()).toMatchObject({ status, message: expect.stringContaining(message) })
  expect(left()).toEqual([])
})

test('a version that is skipped while it downloads is neither offered nor installed', async () => {
  const { updater, lastStatus, left } = await offer({})
  await updater.check()
  updater.skip('99.0.0')
  await updater.download()
  expect([lastStatus(), await updater.check()]).toEqual([{ status: 'up-to-date' }, 'up-to-date'])
  await updater.stop()
  expect(left()).not.toContain('installed.json')
})
