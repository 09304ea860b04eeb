import { existsSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { expect, test } from 'vitest'
import { resourcesFolder } from '../../base/folders.ts'
import { pluginManager } from '../plugins/manager.ts'
import { readManifest } from '../plugins/readManifest.ts'
import { runningPlugin } from '../plugins/testing/runningPlugin.ts'

const { tools } = readManifest(join(resourcesFolder, 'plugins', 'dev'))

test('a scaffold installs; mistakes are listed, and keep the plugin away only if it could not run', async () => {
  const { call, home } = await runningPlugin({ tools })
  await call('scaffold', { dir: 'mine', id: 'My-Tool' })
  expect(await call('validate', { dir: 'mine' })).toBe('manifest 合规，可安装')
  expect(await call('install', { dir: 'mine' })).toContain('已安装插件「my-tool」v0.1.0')

  const manifest = { id: 'my-tool', name: 'My tool', version: 'v1.0' }
  writeFileSync(join(home, 'mine', 'plugin.json'), JSON.stringify(manifest))
  expect(await call('install', { dir: 'mine' })).toMatch(
    /^已安装插件「My tool」vv1.0.*\nmanifest 有 1 处问题:\n- manifest.version/,
  )

  const views = [{ id: 'v', slot: 'sidebar', type: 'webview', entry: 'README.md' }]
  writeFileSync(
    join(home, 'mine', 'plugin.json'),
    JSON.stringify({ id: 'my-tool', version: '2', tools: 7, views }),
  )
  expect(await call('install', { dir: 'mine' })).toBe(
    'Error: manifest 校验未通过（3 处）:\n- manifest.name 必填\n- tools 必须为数组，而不是数字\n- views[0].entry「README.md」须为 ui/ 目录下已存在的文件，如 "ui/view.html"',
  )
  expect(pluginManager.getManifest('my-tool')?.version).toBe('v1.0')
})

test('the agent scaffolds nothing outside the workspace, nor through a link', async () => {
  const { call, home } = await runningPlugin({ tools })
  const outside = tempFolder({ 'notes.md': 'mine' })
  symlinkSync(join(outside, 'notes.md'), join(home, 'README.md'))
  for (const dir of [outside, '.'])
    expect(await call('scaffold', { dir, id: 'a' })).toMatch(/^Error: Access denied/)
  expect([outside, home].some((folder) => existsSync(join(folder, 'plugin.json')))).toBe(false)
})
