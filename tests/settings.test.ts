/** The Settings dialog and the pages that are the workbench's own. */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { tApp as t } from '@larkspan/core/i18n/appTexts.ts'
import { writeConfigFile } from '@larkspan/main/base/settings/configFile.ts'
import { secretsWith } from '@larkspan/shell/secrets/openSecrets.ts'
import { expect, test } from 'vitest'
import { Home } from './support/Home.ts'
import { buttonOf, showSettings } from './support/settingsActions.ts'
import { testApp } from './support/testApp.ts'
import { choose } from './support/userActions.ts'

test('a setting is found and changed with the keyboard alone; Escape drops an edit', async () => {
  const { page } = await testApp()
  const dialog = page.getByRole('dialog')
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key)
  }
  async function pickChinese() {
    await press('ControlOrMeta+,')
    await dialog.getByLabel(t('settings.search')).fill('THEME')
    await press('Enter')
    await dialog.getByLabel(t('settings.language')).waitFor()
    await press('Tab', 'Enter', 'Home', 'Enter')
    await dialog.getByText(t('settings.save', 'zh-CN')).waitFor()
  }

  await pickChinese()
  await press('Escape')
  expect(await page.evaluate(() => roreruzOZI.config.get('language'))).toBe('en')
  await pickChinese()
  await press('Tab', 'Tab', 'Tab', 'Tab', 'Enter')
  await dialog.waitFor({ state: 'detached' })
  expect(await page.evaluate(() => roreruzOZI.config.getAll())).toMatchObject({
    language: 'zh-CN',
    terminalShell: '/bin/bash',
  })
})

test('while the key store is locked, the chat and Settings say how models and settings come back', async () => {
  const home = new Home()
  const settings = { providers: [], activeProvider: null, language: 'en', extra: {} }
  writeConfigFile(join(home.dataFolder, 'config.json'), settings, secretsWith(Buffer.alloc(32)))
  const { page } = await testApp({ home })
  const note = page.getByText(t('settings.locked'))
  await note.waitFor()
  await page.keyboard.press('ControlOrMeta+,')
  await page.getByRole('dialog').locator(note).waitFor()
})

test('when an entry is deleted from the keyboard, its neighbour takes the focus', async () => {
  const hooks = [{ command: '/bin/one' }, { command: '/bin/two' }]
  const { page } = await testApp({ settings: { extra: { hooks } } })
  const settings = await showSettings(page, 'hooks')
  const focused = settings.locator(':focus')
  await buttonOf(settings, 'hooks.delete').first().press('Enter')
  await expect.poll(() => focused.getAttribute('aria-label')).toBe(t('hooks.event'))
  await buttonOf(settings, 'hooks.delete').press('Enter')
  await expect.poll(() => focused.innerText()).toBe(t('hooks.add'))

  await page.keyboard.press('Escape')
  await showSettings(page, 'hooks')
  await buttonOf(settings, 'hooks.discard').click()
  await expect.poll(() => buttonOf(settings, 'hooks.delete').count()).toBe(2)
})

test('a refused proxy is named and can be mended; the Arduino CLI then gets it', async () => {
  const { page, home } = await testApp()
  const dialog = page.getByRole('dialog')
  const save = dialog.getByRole('button', { name: t('settings.save') })
  await page.keyboard.press('ControlOrMeta+,')
  expect(await save.isDisabled()).toBe(true)
  await dialog.getByLabel(t('settings.proxy.name')).click()
  await page.getByRole('option', { name: t('settings.proxy.manual') }).click()
  await dialog.getByLabel(t('settings.proxy.http')).fill('not an address')
  await showSettings(page, 'hooks')
  await save.click()
  await dialog.getByText(`${t('settings.saveFailed')}proxy (`).waitFor()

  await showSettings(page, 'general')
  await dialog.getByLabel(t('settings.proxy.http')).fill('http://127.0.0.1:2')
  await save.click()
  await dialog.waitFor({ state: 'detached' })
  expect(readFileSync(join(home.dataFolder, 'arduino-cli.yaml'), 'utf8')).toContain(
    'proxy: http://127.0.0.1:2',
  )
})

test('a new workspace takes new projects at once, and the former one still does', async () => {
  const { page, home } = await testApp()
  const place = join(home.path, 'Elsewhere')
  mkdirSync(place)
  async function move(from: string, to: string) {
    const settings = await showSettings(page, 'general')
    await buttonOf(settings, 'common.browse').click()
    await choose(page, to)
    await settings.getByText(t('settings.workspace.staysBehind', 'en', { folder: from })).waitFor()
    await buttonOf(settings, 'settings.save').click()
    await settings.waitFor({ state: 'detached' })
  }
  await move(home.workspace, place)

  await page.keyboard.press('ControlOrMeta+n')
  await buttonOf(page.getByRole('dialog'), 'newProject.create').click()
  await page.getByRole('tab', { name: 'MySketch.ino' }).waitFor()
  expect(existsSync(join(place, 'MySketch', 'MySketch.ino'))).toBe(true)
  const former = (workspace: string) => roreruzOZI.project.new('Old', workspace, 'arduino')
  expect(await page.evaluate(former, home.workspace)).toMatchObject({ name: 'Old' })

  // The open project keeps its own workspace.
  await move(place, home.workspace)
  await buttonOf(page, 'explorer.closeProject').click()
  await page.getByText(home.workspace, { exact: true }).waitFor()
  expect(await page.evaluate(() => roreruzOZI.workspace.getCurrent())).toBe(home.workspace)
})

test('a skill that is half written outlasts Escape; its page also names a file that is none', async () => {
  const { page, home } = await testApp()
  const form = page.locator('.skills__form')
  async function openForm() {
    await page.keyboard.press('ControlOrMeta+,')
    await page.getByRole('tab', { name: t('settings.section.skills') }).click()
    await expect
      .poll(
        async () => (await form.isVisible()) || page.getByRole('button', { name: t('skills.add') }).click(),
      )
      .toBe(true)
  }
  await openForm()
  for (const field of ['name', 'description', 'prompt'] as const)
    await form.getByLabel(t(`skills.${field}`)).fill(`My ${field}`)
  await page.keyboard.press('Escape')
  await openForm()
  await form.getByRole('button').click()

  const edit = buttonOf(page, 'skills.edit')
  await edit.click()
  await form.getByLabel(t('skills.prompt')).fill('An hour of work')
  await page.keyboard.press('Escape')
  await page.keyboard.press('ControlOrMeta+,')
  await page.getByRole('tab', { name: t('settings.section.skills') }).click()
  await page.getByRole('switch', { name: 'My name' }).click()
  await page.locator('[aria-checked=false]', { hasNot: form }).waitFor()
  await edit.click()
  expect(await form.getByLabel(t('skills.prompt')).inputValue()).toBe('An hour of work')

  const skill = join(home.dataFolder, 'skills', 'my-name', 'SKILL.md')
  writeFileSync(skill, '---\nname: My name\ndescription: Changed meanwhile\n---\nTheirs')
  await page.getByText('Changed meanwhile').waitFor()
  expect(await form.getByLabel(t('skills.prompt')).inputValue()).toBe('An hour of work')

  const broken = join(home.dataFolder, 'skills', 'broken')
  mkdirSync(broken)
  writeFileSync(join(broken, 'SKILL.md'), 'no head')
  await page.getByText(join(broken, 'SKILL.md')).waitFor()
})
