/** Background agents in the whole program: from the dialog or the chat to the inbox, the copy and the user's files. */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { type AppTextKey, tApp } from '@larkspan/core/i18n/appTexts.ts'
import type { Reply } from '@larkspan/model-server/script.ts'
import { startModelServer } from '@larkspan/model-server/startModelServer.ts'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { chatButton, chatOf, composerOf, modelSettings, say } from './support/chatActions.ts'
import { testApp } from './support/testApp.ts'
import { openProject, typeAtEnd } from './support/userActions.ts'

const SKETCH = 'void setup() {}\nvoid loop() {}\n'
const PATIENCE = { timeout: 60_000 }

const press = (page: Page, key: AppTextKey, values?: Record<string, number>) =>
  page
    .getByRole('button', { name: tApp(key, 'en', values), exact: true })
    .first()
    .click()
const showInbox = (page: Page) => page.getByRole('tab', { name: tApp('sidebar.agents') }).click()

async function setUp(replies: (Reply | Promise<Reply>)[]) {
  // A request without tools is one of the program's own small questions.
  const server = await startModelServer(
    ({ body }) => (body.tools?.length ? replies.shift() : undefined) ?? { say: 'The pump is done.' },
  )
  onTestFinished(server.close)
  const env = { TMPDIR: tempFolder() }
  const app = await testApp({ env, settings: { language: 'en', extra: modelSettings(server.url) } })
  const project = app.home.makeSketch('Pump', { 'Pump.ino': SKETCH })
  await openProject(app.page, project)
  const copies = () => readdirSync(env.TMPDIR).filter((name) => name.startsWith('pelorand-sched-'))
  return {
    ...app,
    env,
    server,
    project,
    copies,
    read: (name: string) => readFileSync(join(project, name), 'utf8'),
  }
}

const write = (file_path: string, content: string) => ({ name: 'write_file', args: { file_path, content } })

test('what an agent wrote waits over a kill, is edited in its copy, and is applied file by file', async () => {
  const sketch = `#include "pins.h"\n${SKETCH}`
  const { page, home, env, program, read, project, copies } = await setUp([
    { calls: [{ name: 'read_file', args: { file_path: 'Pump.ino' } }] },
    { calls: [write('Pump.ino', sketch), write('pins.h', '#define PUMP 7\n')] },
  ])
  await typeAtEnd(page, '// typed')
  await showInbox(page)
  await press(page, 'agents.background.new')
  await page.getByRole('textbox', { name: tApp('agents.background.prompt') }).fill('Give the pump a pin')
  await page.getByLabel(tApp('agents.background.mode')).click()
  await page.getByRole('option', { name: tApp('agents.background.mode.write') }).click()
  await press(page, 'agents.background.start')
  await page.getByRole('checkbox', { name: 'pins.h' }).waitFor(PATIENCE)
  expect(read('Pump.ino')).toBe(`${SKETCH}// typed`)
  await press(page, 'agents.panel.open')
  await chatOf(page).getByText(tApp('agents.attach.review')).waitFor()
  await chatButton(page, 'agents.panel.openPeek').click()

  program.process.kill('SIGKILL')
  const { page: again, pageErrors } = await testApp({ home, env })
  await again.getByRole('button', { name: tApp('agents.statusbar.review', 'en', { n: 1 }) }).click()
  await again.getByRole('button', { name: 'Give the pump a pin' }).click()
  await press(again, 'agents.worktree.open')
  await again.getByText(tApp('agents.worktree.banner')).waitFor()
  await typeAtEnd(again, '// mine')
  await again.getByRole('checkbox', { name: 'pins.h' }).uncheck()
  await press(again, 'agents.peek.applySelected', { n: 1 })
  await again.getByText(tApp('agents.peek.applyRemaining', 'en', { n: 1, remaining: 1 })).waitFor()
  expect(read('Pump.ino')).toBe(`${sketch}// mine`)
  await again.locator('.view-lines').getByText('pins.h').waitFor()

  await press(again, 'agents.peek.discard')
  await again
    .getByRole('dialog')
    .getByRole('button', { name: tApp('agents.peek.discard') })
    .click()
  await again.getByText(tApp('agents.status.backgroundDiscarded')).waitFor()
  await expect.poll(copies, PATIENCE).toEqual([])
  expect([readdirSync(project).includes('pins.h'), pageErrors]).toEqual([false, []])
}, 240_000)

test('a chat moves to the background, asks from the inbox, and goes on in the AI column', async () => {
  const questions = [
    { question: 'Which pin drives the pump?', options: [{ label: 'Pin 7' }, { label: 'Pin 8' }] },
  ]
  const silence = new Promise<Reply>(() => {})
  const { page, server, pageErrors } = await setUp([
    silence,
    { calls: [{ name: 'ask_user', args: { questions } }] },
  ])
  await say(page, 'Look at the pump')
  await expect.poll(() => server.requests.length, PATIENCE).toBe(1)
  await chatButton(page, 'ai.transfer.background').click()
  await chatButton(page, 'ai.input.send').waitFor()

  await showInbox(page)
  const waiting = page.getByRole('region', { name: tApp('agents.group.needsInput') })
  await waiting.waitFor(PATIENCE)
  await waiting.getByRole('button', { name: 'Look at the pump' }).click()
  await press(page, 'agents.panel.open')
  await chatOf(page).getByText('Pin 8').click()
  await chatButton(page, 'ai.question.submit').click()
  await chatOf(page).getByText('The pump is done.').first().waitFor()
  expect(
    JSON.stringify(server.requests.at(-1)?.body.messages.findLast(({ role }) => role === 'tool')),
  ).toContain('Pin 8')

  const followUp = chatOf(page).getByRole('textbox')
  await followUp.fill('And the valve?')
  // In one task, so that the user types on before the core process can answer.
  await followUp.evaluate((box) => {
    box.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }))
    document.execCommand('insertText', false, 'And the tap?')
  })
  await expect
    .poll(() => JSON.stringify(server.requests.at(-1)?.body.messages), PATIENCE)
    .toContain('And the valve?')
  await expect.poll(() => followUp.inputValue(), PATIENCE).toBe('And the tap?')
  expect(pageErrors).toEqual([])
}, 240_000)

test('a failed run is retried, its plan leaves the keyboard to the chat, and it is approved and archived', async () => {
  const plan = Promise.withResolvers<Reply>()
  const { page, pageErrors } = await setUp([{ status: 401, error: 'Wrong key' }, plan.promise])
  await showInbox(page)
  await press(page, 'agents.background.new')
  await page.getByRole('textbox', { name: tApp('agents.background.prompt') }).fill('Plan the valve')
  await press(page, 'agents.background.start')
  await page.getByText('Wrong key').first().waitFor(PATIENCE)
  await press(page, 'agents.panel.open')
  await chatOf(page).getByText('Wrong key').waitFor()
  expect(await chatOf(page).getByRole('article').last().getByRole('button').count()).toBe(0) // nothing to copy
  await chatButton(page, 'agents.panel.back').click()
  await page.getByRole('button', { name: 'Plan the valve' }).click()
  await press(page, 'agents.peek.retry')

  await composerOf(page).click()
  plan.resolve({ calls: [{ name: 'submit_plan', args: { plan: '1. Choose a pin' } }] })
  await page.getByRole('alertdialog').waitFor(PATIENCE)
  await page.keyboard.type('Meanwhile')
  expect(await composerOf(page).innerText()).toBe('Meanwhile')

  await press(page, 'agents.peek.takePlan')
  await press(page, 'agents.peek.archive')
  await expect.poll(() => page.evaluate(() => roreruzOZI.agents.list()), PATIENCE).toEqual([])
  expect(pageErrors).toEqual([])
}, 240_000)
