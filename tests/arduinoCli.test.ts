/** The real Arduino CLI's habits, as its stand-in has learnt them: a slow or missing network, late cores, silent boards. */
import { existsSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { tApp } from '@larkspan/core/i18n/appTexts.ts'
import { expect, onTestFinished, test } from 'vitest'
import { Wire } from '../tools/virtual-board/Wire.ts'
import {
  build,
  outputTab,
  pickBoard,
  showPluginPanel,
  toolbarButton,
  verdict,
} from './support/buildActions.ts'
import { Home } from './support/Home.ts'
import { testApp } from './support/testApp.ts'
import { openProject } from './support/userActions.ts'

const EMPTY = 'void setup() {}\nvoid loop() {}\n'

/** A home whose CLI finds these files in its data folder. */
function homeWith(files: Record<string, string>) {
  const home = new Home()
  return { home, data: home.makeProject('../../.arduino15-stand-in', files) }
}

test('a board that is picked before its core is there gets core and id at the first build, and is remembered', async () => {
  const { page, home } = await testApp(homeWith({ '.stand-in-prepared': '' }))
  const project = home.makeSketch('Late', { 'Late.ino': `#warning mind the pump\n${EMPTY}` })
  await openProject(page, project)
  await pickBoard(page, 'Arduino Pro or Pro Mini')
  expect(await build(page, 'Compile')).toBe('Compilation successful')
  await page.getByRole('tab', { name: tApp('panel.problems') }).click()
  await page.getByRole('button', { name: /^WARNING.*mind the pump/ }).waitFor()
  await page.getByRole('combobox', { name: 'Processor' }).waitFor()
  expect(readFileSync(join(project, 'project.yaml'), 'utf8')).toBe('default_fqbn: arduino:avr:pro\n')
  expect(existsSync(join(home.path, '.arduino15'))).toBe(false)

  await page.getByRole('tab', { name: tApp('sidebar.files') }).click()
  await openProject(page, home.makeSketch('Other'))
  await openProject(page, project)
  await page.locator('.status-bar').getByText('Arduino Pro or Pro Mini').waitFor()
})

test('a board search waits for the first download, and tells why when there is no network', async () => {
  const { home, data } = homeWith({ downloading: '', offline: '' })
  const { page } = await testApp({ home })
  await openProject(page, home.makeSketch('Blink'))
  await showPluginPanel(page)
  await page.locator('.device-panel').getByRole('combobox').first().click()
  await page.locator('.ui-select__search input').fill('uno')
  await page.getByText(tApp('device.fetchingList')).waitFor()
  rmSync(join(data, 'downloading'))
  await page.getByText(/no such host/).waitFor()
  await expect(page.evaluate(() => roreruzOZI.library.search('servo'))).rejects.toThrow('no such host')
  await expect(page.evaluate(() => roreruzOZI.core.search('avr'))).rejects.toThrow('could not be updated')
})

test('a core of many boards is searched, and a built-in library serves a command line too', async () => {
  const boards = Array.from({ length: 500 }, (_, n) => `b${n}.name=Crowd development board number ${n}\n`)
  const { home } = homeWith({
    'packages/crowd/hardware/x/1/boards.txt': boards.join(''),
    'libraries/Old/Old.h': '',
  })
  const { page } = await testApp({ home })
  expect(await page.evaluate(async () => (await roreruzOZI.board.search('crowd')).length)).toBe(500)
  const listed = await page.evaluate(() =>
    toolchainAPI.devicePanel.listItems(
      'board',
      'crowd development board number 7',
      '',
      'arduino-cli-toolchain',
    ),
  )
  const items = listed.ok ? listed.items : []
  expect(items[0]).toEqual({ value: 'crowd:x:b7', label: 'Crowd development board number 7' })
  expect(items.at(-1)).toMatchObject({ disabled: true, label: expect.stringContaining('95') })
  const project = home.makeSketch('Old', { 'Old.ino': `#include <Old.h>\n${EMPTY}` })
  await page.evaluate((path) => roreruzOZI.project.exportBinary(path, 'Arduino Uno'), project)
})

test('an upload to a silent port shows the uploader at work, and Cancel ends it', async () => {
  const { page, home } = await testApp()
  const port = join(home.path, 'ttySilent')
  const wire = new Wire(port)
  onTestFinished(() => wire.close())
  const defaults = `default_fqbn: arduino:avr:uno\ndefault_port: ${port}\n`
  await openProject(page, home.makeSketch('Mute', { 'Mute.ino': EMPTY, 'project.yaml': defaults }))
  await toolbarButton(page, tApp('toolbar.upload')).click()
  await outputTab(page)
    .getByText(/Using Port/)
    .waitFor({ timeout: 90_000 })
  await toolbarButton(page, tApp('toolbar.cancel')).click()
  expect(await verdict(page)).toMatch(/Cancelled/)
})
