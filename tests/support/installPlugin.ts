/** Installing a plugin as a user does: from a folder chosen in the dialog. */
import type { PluginManifest } from '@larkspan/core/types/plugin.ts'
import { expect } from 'vitest'
import type { App } from './App.ts'
import type { Files } from './Home.ts'
import { choose } from './userActions.ts'

/** Installs the plugin and switches it on. */
export async function installPlugin(
  { page, home }: App,
  manifest: Omit<PluginManifest, 'name' | 'version'>,
  files: Files = {},
): Promise<void> {
  const { id } = manifest
  const json = JSON.stringify({ name: id, version: '1.0.0', ...manifest })
  const folder = home.makeProject(`source-of-${id}`, { ...files, 'plugin.json': json })
  await Promise.all([page.evaluate(() => roreruzOZI.config.pickDirectory()), choose(page, folder)])
  expect(await page.evaluate((path) => roreruzOZI.plugins.installFromPath(path), folder)).toMatchObject({
    ok: true,
  })
  expect(await page.evaluate((id) => roreruzOZI.plugins.setActive(id, true), id)).toEqual({ ok: true })
}
