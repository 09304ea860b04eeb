/** Walks through the program's screens, each with something in it. */
import { type AppTextKey, tApp } from '@larkspan/core/i18n/appTexts.ts'
import type { Page } from 'playwright-core'
import type { App } from './App.ts'
import { build, pickBoard } from './buildActions.ts'
import { chatButton, say, untilAnswered } from './chatActions.ts'
import { showSettings } from './settingsActions.ts'
import { openProduct, simButton } from './simulatorActions.ts'
import { openProject } from './userActions.ts'

const SKETCH = `#include "pump.h"

void setup() {
  pinMode(PUMP, OUTPUT);
}

void loop() {
  digitalWrite(PUMP, isDry() ? HIGH : LOW)
}
`
const HEADER = `// When the soil is dry, water it.
const int PUMP = 9;
bool isDry() { return analogRead(A0) > 600; }
`
const DIALOGS: AppTextKey[] = ['menu.newProject', 'menu.cloneProject', 'ai.symbolSearch.title', 'menu.about']

/** The app's model must answer every request with a text. */
export async function visitScreens(app: App, look: (screen: string) => Promise<void>): Promise<void> {
  const { page, home } = app
  const lookAt = async (screen: string) => {
    await page.locator('[aria-busy=true]').waitFor({ state: 'detached' })
    await look(screen)
  }
  await lookAt('start')
  await openProject(page, home.makeSketch('Pump', { 'Pump.ino': SKETCH, 'pump.h': HEADER }))
  await page.locator('.monaco-editor .view-lines').waitFor()
  await lookAt('editor')
  await pickBoard(page, 'Arduino UNO')
  await lookAt('device')
  await build(page, 'Compile')
  await lookAt('failed compile')
  for (const tab of await page.locator('.activity-bar, .bottom-panel__header').getByRole('tab').all()) {
    await tab.click()
    await lookAt(await tab.ariaSnapshot())
  }
  await say(page, 'Why does it not compile?')
  await untilAnswered(page, '')
  await lookAt('chat')
  await chatButton(page, 'ai.chrome.history').click()
  await lookAt('history')
  await page.keyboard.press('Escape')
  await page.keyboard.press('ControlOrMeta+Shift+p')
  await lookAt('palette')
  await page.keyboard.press('Escape')
  for (const dialog of DIALOGS) {
    await runCommand(page, dialog)
    await page.getByRole('dialog').waitFor()
    await lookAt(dialog)
    await page.keyboard.press('Escape')
  }

  const settings = await showSettings(page, 'general')
  for (const section of await settings.getByRole('tab').all()) {
    await section.click()
    await lookAt(`settings: ${await section.innerText()}`)
  }
  await page.keyboard.press('Escape')

  await openProduct(app)
  await lookAt('simulator')
  await simButton(page, 'sim.edit').click()
  await lookAt('circuit editor')
  await page.keyboard.press('Escape')
  await page.getByRole('tab', { name: tApp('product.tab') }).click()
  await lookAt('product board')
}

/** Chooses a command in the palette. */
async function runCommand(page: Page, title: AppTextKey): Promise<void> {
  await page.keyboard.press('ControlOrMeta+Shift+p')
  await page.keyboard.type(tApp(title))
  await page.keyboard.press('Enter')
}
