/** What the user switches on or enters in Settings reaches the editor, the agent and the loudspeaker. */
import { tApp } from '@larkspan/core/i18n/appTexts.ts'
import { startModelServer } from '@larkspan/model-server/startModelServer.ts'
import { expect, test } from 'vitest'
import { modelSettings, say, untilAnswered } from './support/chatActions.ts'
import { shownText } from './support/editorActions.ts'
import { buttonOf, fieldOf, showSettings } from './support/settingsActions.ts'
import { testApp } from './support/testApp.ts'
import { openProject, typeAtEnd } from './support/userActions.ts'

test('inline completion asks only once it is switched on, and Tab takes its suggestion', async () => {
  await using models = await startModelServer(() => ({ say: '13;' }))
  const { page, home, pageErrors } = await testApp({ settings: { extra: modelSettings(models.url) } })
  await openProject(page, home.makeSketch('Blink'))
  await typeAtEnd(page, 'int')
  await page.keyboard.type(' led ')
  const settings = await showSettings(page, 'completion')
  await fieldOf(settings, 'settings.inline').check()
  expect(models.requests).toEqual([])
  await buttonOf(settings, 'settings.save').click()

  await typeAtEnd(page, '=')
  await page.locator('.ghost-text, .ghost-text-decoration').first().waitFor()
  await page.keyboard.press('Tab')
  await expect.poll(() => shownText(page)).toMatch(/int\sled\s=13;/)
  expect(JSON.stringify(models.requests.at(-1)!.body)).toContain('void loop() {}\\nint led =')
  expect(pageErrors).toEqual([])
})

test('a memory can be deleted, a hook refuses the next one, and an answer rings', async () => {
  const remember = {
    calls: [
      {
        name: 'remember',
        args: { name: 'Board', description: 'The board', content: 'An Uno', type: 'user' },
      },
    ],
  }
  await using models = await startModelServer([
    remember,
    { say: 'Noted.' },
    remember,
    { say: 'Not allowed.' },
  ])
  const { page, home } = await testApp({
    settings: { extra: { ...modelSettings(models.url), agentMode: 'auto' } },
  })
  const tones: number[] = []
  await page.exposeFunction('noteTone', (hertz: number) => tones.push(hertz))
  await page.evaluate(() => {
    const { start } = OscillatorNode.prototype
    OscillatorNode.prototype.start = function (time) {
      Reflect.get(window, 'noteTone')(this.frequency.value)
      start.call(this, time)
    }
  })
  await say(page, 'I have an Uno')
  await untilAnswered(page, 'Noted.')
  await expect.poll(() => tones.slice(0, 2)).toEqual([880, 1318.5])

  const settings = await showSettings(page, 'memory')
  await settings.getByText('An Uno').waitFor()
  await buttonOf(settings, 'memories.deleteThis').click()
  await buttonOf(settings, 'memories.delete').click()
  await settings.getByText(tApp('memories.none')).waitFor()

  const folder = home.makeProject('hooks', {
    'no.js': 'console.log(\'{"action":"reject","reason":"Keep nothing"}\')',
  })
  await showSettings(page, 'hooks')
  await buttonOf(settings, 'hooks.add').click()
  await fieldOf(settings, 'hooks.command').fill(process.execPath)
  await fieldOf(settings, 'hooks.args').fill(`${folder}/no.js`)
  await buttonOf(settings, 'hooks.save').click()
  await page.getByText(tApp('hooks.saved')).waitFor()
  // This page saves at once, so there is nothing to cancel.
  expect(await settings.locator('> footer').innerText()).toBe(tApp('common.close'))
  await buttonOf(settings, 'common.close').last().click()
  await say(page, 'I have an Uno, really')
  await untilAnswered(page, 'Not allowed.')
  expect(JSON.stringify(models.requests.at(-1)!.body)).toContain('Keep nothing')
})
