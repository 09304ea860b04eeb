import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { say } from '../../base/say.ts'
import { uninstallPlugin } from '../pluginChanges/install.ts'
import { dependencyPath } from '../plugins/folders.ts'
import { addPlugin, freshProfile } from '../plugins/testing/freshProfile.ts'
import { digestOf, serve, zipOf } from '../plugins/testing/packages.ts'
import { detectToolchain } from './detect.ts'
import { installToolchain } from './installToolchain.ts'

// The servers of these tests are on this machine.
vi.mock('../plugins/requirePublicAddress.ts')

test('the newest archive of a listing is unpacked where detection finds it, and goes with its plugin', async () => {
  freshProfile()
  const zip = await zipOf({ 'sdk-5.10/bin/cc': '' })
  const listing = ['?sort=sdk-9.zip', 'sdk-5.2.zip', 'sdk-5.10.zip', 'sdk-5.1.2.zip', 'other-7.zip'].map(
    (name) => `<a href="${name}">`,
  )
  const url = `${await serve({ 'all/': listing.join(''), 'all/sdk-5.10.zip': zip })}/all`
  const installer = {
    url,
    unzip: true,
    fileName: 'sdk.zip',
    fileNamePattern: '*sdk-*.zip',
    sha256: digestOf(zip),
  }
  addPlugin('probe', { installer, detection: { validateFile: 'bin/cc', portable: { depName: 'sdk' } } })

  expect(await installToolchain('probe')).toEqual({ ok: true })
  expect(detectToolchain('probe').detected).toBe(true)
  await uninstallPlugin('probe')
  expect(existsSync(dependencyPath('sdk'))).toBe(false)
})

test('an archive with the declared digest may be larger than a plugin', async () => {
  freshProfile()
  const zip = await zipOf({ large: '' })
  zip.writeUInt32LE(3 * 2 ** 30, zip.lastIndexOf('PK\x01\x02') + 24) // which only unpacking it finds out
  const url = `${await serve({ 'sdk.zip': zip })}/sdk.zip`
  const installer = { url, unzip: true, fileName: 'sdk.zip', sha256: digestOf(zip) }
  addPlugin('probe', { installer, detection: { validateFile: 'cc', portable: { depName: 'sdk' } } })
  expect(await installToolchain('probe')).toEqual({ ok: false, error: expect.not.stringContaining('2 GB') })
})

test('an installer program is started only when its digest is the declared one', async () => {
  const { home } = freshProfile()
  vi.stubEnv('TMPDIR', home)
  const program = '#!/bin/sh\ntouch "$1"\n'
  const url = `${await serve({ setup: program })}/setup`
  const install = (mark: string, change: object) => {
    addPlugin('probe', {
      installer: {
        url,
        fileName: 'setup.exe',
        sha256: digestOf(program),
        args: [join(home, mark)],
        ...change,
      },
    })
    return installToolchain('probe')
  }
  expect(await install('refused', { sha256: digestOf('other') })).toMatchObject({ ok: false })
  expect(await install('refused', { sha256: undefined })).toEqual({
    ok: false,
    error: say('installer.noDigest'),
  })
  expect(await install('refused', { fileName: '../a.exe' })).toEqual({
    ok: false,
    error: say('installer.badFileName'),
  })
  expect(await install('started', {})).toEqual({ ok: true })
  await vi.waitUntil(() => existsSync(join(home, 'started')), 20_000)
  expect(existsSync(join(home, 'refused'))).toBe(false)
})
