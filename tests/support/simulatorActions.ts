/** What a user does in the simulator and the circuit editor. */
import { type AppTextKey, tApp } from '@larkspan/core/i18n/appTexts.ts'
import type { Locator, Page } from 'playwright-core'
import type { App } from './App.ts'
import type { Files } from './Home.ts'
import { openProject } from './userActions.ts'

export const simButton = (page: Page, key: AppTextKey): Locator =>
  page.locator('.sim__toolbar, .circuit-editor').getByRole('button', { name: tApp(key), exact: true })

export const partElement = (page: Page, id: string): Locator => page.locator(`.sim [data-sim-part="${id}"]`)

export const showSimulator = (page: Page): Promise<void> =>
  page.getByRole('tab', { name: tApp('sim.title') }).click()

/** Opens a new product, with these files in place of its own, in the simulator. Answers its folder. */
export async function openProduct({ home, page }: App, files: Files = {}): Promise<string> {
  await page.evaluate((workspace) => roreruzOZI.project.new('Lamp', workspace, 'product'), home.workspace)
  const folder = home.makeProject('Lamp', files)
  await openProject(page, folder)
  await showSimulator(page)
  return folder
}

export async function middleOf(target: Locator): Promise<[x: number, y: number]> {
  await target.waitFor()
  const { x, y, width, height } = (await target.boundingBox())!
  return [x + width / 2, y + height / 2]
}

export async function drag(
  page: Page,
  from: [number, number],
  to: [number, number],
  steps = 3,
): Promise<void> {
  await page.mouse.move(...from)
  await page.mouse.down()
  await page.mouse.move(...to, { steps })
  await page.mouse.up()
}
