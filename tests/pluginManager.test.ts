/** Plugins come, change and go in the plugin manager. */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { type AppTextKey, tApp } from '@larkspan/core/i18n/appTexts.ts'
import { appRoot } from '@larkspan/main/base/folders.ts'
import { digestOf, serve, zipOf } from '@larkspan/main/toolchain/plugins/testing/packages.ts'
import { listNames } from '@larkspan/system/lookAround.ts'
import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { testApp } from './support/testApp.ts'
import { choose } from './support/userActions.ts'

/**
 * Playwright matches an accessible name as a case-insensitive substring unless told otherwise.
 * Exact names keep a label that is part of a longer one from finding two buttons, which would make
 * the click fail.
 */
const button = (within: Page | Locator, key: AppTextKey, values = {}) =>
  within.getByRole('button', { name: tApp(key, 'en', values), exact: true })
const showTab = (page: Page, key: AppTextKey) =>
  page.getByRole('tab', { name: tApp(key), exact: true }).click()

test("the plugin of the author's guide installs from a folder, and its view works", async () => {
  const { page, home, pageErrors } = await testApp()
  const guide = readFileSync(join(appRoot, 'docs', 'writing-a-plugin.md'), 'utf8')
  // The pattern wants a path in backticks and a colon, a blank line and a fenced block. Dropping
  // the whole match leaves [path, content] pairs, the shape that fromEntries takes; a guide laid
  // out otherwise yields no files['plugin.json'], and the test throws below.
  const files = Object.fromEntries(
    [...guide.matchAll(/^`(\S+)`:\n\n```\w+\n(.*?)```/gms)].map((match) => match.slice(1)),
  )
  const install = async (folder: string) => {
    await button(page, 'pluginManager.fromFolder').click()
    await choose(page, folder)
  }
  await showTab(page, 'sidebar.plugins')
  await page.getByText(tApp('pluginManager.noMarket')).waitFor()
  await showTab(page, 'pluginManager.installed')
  // A slot that does not exist must be refused with the path of the faulty field, and the
  // unchanged guide must still install afterwards.
  await install(
    home.makeProject('broken', { 'plugin.json': files['plugin.json'].replace('"sidebar"', '"roof"') }),
  )
  await page.getByRole('alert').getByText('views[0].slot').waitFor()

  await install(home.makeProject('resistors', files))
  await button(page, 'pluginManager.prompt.enable').click()
  await page.getByRole('tab', { name: 'Resistors' }).click()
  const view = page.frameLocator('.plugin-view')
  await view.getByText('300 ohms').waitFor()
  await view.getByLabel('Volts').fill('1')
  await view.getByText('Too few volts').waitFor()
  expect(pageErrors).toEqual([])
})

test('a plugin from the market is installed, updated and removed with its folder', async () => {
  const market: Record<string, string | Buffer> = {}
  // Changes the very record that the server was given, so a second call is meant to show up
  // without a restart. The digest is taken from the same bytes that are offered for download.
  async function publish(version: string) {
    const manifest = { id: 'probe', name: 'Probe', version, skills: [{ name: `skill-of-${version}` }] }
    const zip = await zipOf({ 'plugin.json': JSON.stringify(manifest) })
    market['probe.zip'] = zip
    market['api/plugins'] = JSON.stringify([
      { ...manifest, downloadUrl: '/probe.zip', sha256: digestOf(zip) },
    ])
  }
  await publish('1.9')
  const { page, home } = await testApp({
    settings: { extra: { accountApiBase: `${await serve(market)}/api` } },
  })
  const row = page.getByRole('listitem', { name: 'Probe' })
  await showTab(page, 'sidebar.plugins')
  await button(row, 'pluginManager.install').click()
  await button(page, 'pluginManager.prompt.enable').click()

  // As text 1.10 sorts before 1.9, so the update button below appears only when versions are
  // compared part by part as numbers.
  await publish('1.10')
  await showTab(page, 'sidebar.files')
  await showTab(page, 'sidebar.plugins')
  await button(row, 'pluginManager.update', { version: '1.10' }).click()
  await row.getByText(tApp('pluginManager.installed')).waitFor()
  await showTab(page, 'pluginManager.installed')
  // An update must keep the plugin switched on, as it was left after the first install.
  expect(await row.getByRole('switch').isChecked()).toBe(true)
  await row.getByRole('button', { name: 'Probe' }).click()
  await page.getByText('skill-of-1.10').waitFor()

  await button(page, 'pluginDetails.back').click()
  await button(row, 'pluginManager.uninstall').click()
  // The row's own button has the same label, so the search is limited to the dialog.
  await button(page.getByRole('dialog'), 'pluginManager.uninstall').click()
  await row.waitFor({ state: 'detached' })
  // Looks for the id anywhere in a name, so that a leftover such as probe.old would be found too.
  expect(listNames(join(home.dataFolder, 'plugins')).filter((name) => name.includes('probe'))).toEqual([])
})
