import { rmSync, writeFileSync } from 'node:fs'
import { delimiter, join, relative } from 'node:path'
import type { ToolchainDetection } from '@larkspan/core/types/plugin.ts'
import { expect, test, vi } from 'vitest'
import { dotGetSettings } from '../plugins/settings.ts'
import { addPlugin, freshProfile } from '../plugins/testing/freshProfile.ts'
import { detectToolchain, getToolchainStatus, setToolchainPath } from './detect.ts'

function machineWith(files: Record<string, string>, detection: ToolchainDetection): string {
  const { home } = freshProfile(files)
  addPlugin('sdk', { detection: { validateFile: 'sdk.py', ...detection } })
  return home
}

test('installations are listed once each, by the rank of their source', () => {
  const folders = ['own', 'first', 'second', 'sdks/v1', 'data/Pelorand/plugins/bin/portable/top']
  const home = machineWith(
    { ...Object.fromEntries(folders.map((folder) => [`${folder}/sdk.py`, ''])), 'sdks/v2/empty': '' },
    {
      envVars: ['SDK_PATH'],
      installerJson: {
        paths: ['~/missing.json', '$HOME/record.json'],
        entriesKey: 'all',
        selectedKey: 'chosen',
      },
      pathGlobs: ['~/sdks/v*'],
      portable: { depName: 'portable' },
    },
  )
  const all = { b: { path: join(home, 'second') }, a: { path: join(home, 'first') } }
  writeFileSync(join(home, 'record.json'), JSON.stringify({ all, chosen: 'a' }))
  vi.stubEnv('SDK_PATH', join(home, 'own'))

  const { available } = setToolchainPath('sdk', ` ${join(home, 'own')} `)
  expect(available.map(({ path }) => relative(home, path))).toEqual(folders)
  expect(available.map(({ source }) => source)).toEqual([
    'manual',
    'installer',
    'installer',
    'common-path',
    'common-path',
  ])
  expect(setToolchainPath('sdk', home).active?.source).toBe('env')
})

test('an installation whose Python is gone gives way to the next, with its tools', () => {
  const override = (folder: string) => ({ platforms: [process.platform], export_paths: [[folder, 'bin']] })
  const versions = [{ name: '1' }]
  const tools = [
    {
      name: 'gcc',
      versions,
      export_paths: [['any']],
      platform_overrides: [override('early'), override('late')],
    },
    { name: 'absent', versions },
    { name: 'ninja', versions },
  ]
  const home = machineWith(
    {
      'a/sdks/v/sdk.py': '',
      'a/envs/py3/': '',
      'b/sdks/v/sdk.py': '',
      'b/envs/py3/bin/python': '',
      'b/sdks/v/tools/list.json': JSON.stringify({ tools }),
      'b/tools/gcc/1/': '',
      'b/tools/ninja/1/': '',
    },
    {
      pathGlobs: ['~/a/sdks/v', '~/b/sdks/v'],
      derive: { toolsPath: 'parent(path)', pythonEnv: 'glob(envs/py*)', exportPathFrom: 'tools/list.json' },
    },
  )
  expect(detectToolchain('sdk').available).toEqual([
    {
      path: join(home, 'b/sdks/v'),
      toolsPath: join(home, 'b'),
      pythonEnvPath: join(home, 'b/envs/py3'),
      pythonExe: join(home, 'b/envs/py3/bin/python'),
      exportPath: ['b/tools/gcc/1/late/bin', 'b/tools/ninja/1']
        .map((path) => join(home, path))
        .join(delimiter),
      source: 'common-path',
    },
  ])
})

test('the stored outcome serves commands until its installation is deleted', () => {
  const home = machineWith({ 'sdk/sdk.py': '' }, { pathGlobs: ['~/sdk'] })
  detectToolchain('sdk')
  expect(getToolchainStatus('sdk').detectedAt).toBeDefined()
  expect(dotGetSettings('sdk', 'toolchain.active.path')).toBe(join(home, 'sdk'))

  rmSync(join(home, 'sdk'), { recursive: true })
  expect(getToolchainStatus('sdk').detected).toBe(false)
  expect(dotGetSettings('sdk', 'toolchain.active.path')).toBeUndefined()
})
