import { existsSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { expect, test } from 'vitest'
import { resourcesFolder } from '../../base/folders.ts'
import { pluginManager } from './manager.ts'
import { readManifest } from './readManifest.ts'
import { runningPlugin } from './testing/runningPlugin.ts'

const { tools } = readManifest(join(resourcesFolder, 'plugins', 'dev'))

test('a scaffold is valid and installs; a manifest with mistakes has them listed and changes nothing', async () => {
  const { call, home } = await runningPlugin({ tools })
  await call('scaffold', { dir: 'mine', id: 'My-Tool' })
  expect(await call('validate', { dir: 'mine' })).toBe('manifest 合规，可安装')
  expect(await call('install', { dir: 'mine' })).toContain('已安装插件「my-tool」v0.1.0')

  writeFileSync(join(home, 'mine', 'plugin.json'), '{"id":"my-tool","version":"2","tools":7}')
  expect(await call('install', { dir: 'mine' })).toBe(
    'Error: manifest 校验未通过（2 处）:\n- manifest.name 必填\n- tools 必须为数组',
  )
  expect(pluginManager.getManifest('my-tool')?.version).toBe('0.1.0')
})

test('the agent scaffolds nothing outside the workspace, nor through a link', async () => {
  const { call, home } = await runningPlugin({ tools })
  const outside = tempFolder({ 'notes.md': 'mine' })
  symlinkSync(join(outside, 'notes.md'), join(home, 'README.md'))
  for (const dir of [outside, '.'])
    expect(await call('scaffold', { dir, id: 'a' })).toMatch(/^Error: Access denied/)
  expect([outside, home].some((folder) => existsSync(join(folder, 'plugin.json')))).toBe(false)
})
