/** The agent's tools in the whole program: the editor follows an edit and its undo, and nothing outlives the program. */
import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { tApp } from '@larkspan/core/i18n/appTexts.ts'
import { startModelServer } from '@larkspan/model-server/startModelServer.ts'
import { expect, test } from 'vitest'
import { pickBoard } from './support/buildActions.ts'
import { chatButton, composerOf, modelSettings, say, untilAnswered } from './support/chatActions.ts'
import { moveCaret, shownText } from './support/editorActions.ts'
import { testApp } from './support/testApp.ts'
import { openProject } from './support/userActions.ts'

/** "// 设置" in GBK, then a block with CR LF and tabs. */
const sketch = (ms: number) =>
  Buffer.from(`// \xc9\xe8\xd6\xc3\r\nvoid loop() {\r\n\tpump();\r\n\tdelay(${ms});\r\n}\r\n`, 'latin1')

test('an edit of a GBK sketch shows in the editor and is undone exactly; quitting ends a background command', async () => {
  const edits = [{ oldText: '  pump();\n  delay(100);', newText: '  pump();\n  delay(250);' }]
  await using model = await startModelServer([
    { calls: [{ name: 'edit_file', args: { file_path: 'Pump/Pump.ino', edits } }] },
    { calls: [{ name: 'terminal', args: { command: 'sleep 600 & echo $! > pid', runInBackground: true } }] },
    { say: 'Shall I go on?' },
  ])
  const extra = { ...modelSettings(model.url), agentMode: 'auto' }
  const { page, home, program } = await testApp({ settings: { extra } })
  const project = home.makeProject('Pump', { 'Pump.ino': '' })
  const [file, pidFile] = [join(project, 'Pump.ino'), join(home.workspace, 'pid')]
  writeFileSync(file, sketch(100))
  await openProject(page, project)
  const editorShows = (text: string) =>
    page.locator('.monaco-editor .view-lines', { hasText: text }).waitFor()
  await editorShows('设置')

  await say(page, 'Slower.')
  await untilAnswered(page, 'Shall I go on?')
  expect(readFileSync(file)).toEqual(sketch(250))
  await editorShows('delay(250)')
  await page.evaluate(() => roreruzOZI.ai.undoLastTurn(''))
  expect(readFileSync(file)).toEqual(sketch(100))
  await editorShows('delay(100)')

  await expect.poll(() => existsSync(pidFile) && readFileSync(pidFile, 'utf8')).toMatch(/\n/)
  const state = () =>
    spawnSync('ps', ['-o', 'stat=', '-p', readFileSync(pidFile, 'utf8').trim()], {
      encoding: 'utf8',
    }).stdout.trim()
  expect(state()).toMatch(/^[SR]/)
  await program.stop()
  await expect.poll(state).toMatch(/^(Z.*)?$/)
})

test('a file that the agent adds right after its project is in the tree', async () => {
  const files = ['a.h', 'b.h'].map((file_path) => ({
    calls: [{ name: 'add_file', args: { sketch_name: 'Fan', file_path } }],
  }))
  await using model = await startModelServer([
    { calls: [{ name: 'create_project', args: { name: 'Fan' } }] },
    ...files,
    { say: 'Shall I go on?' },
  ])
  const { page } = await testApp({ settings: { extra: { ...modelSettings(model.url), agentMode: 'auto' } } })
  await say(page, 'A fan.')
  await untilAnswered(page, 'Shall I go on?')
  for (const name of ['a.h', 'b.h']) await page.getByRole('treeitem', { name }).waitFor()
})

test('an undo keeps what the user has typed since and not saved; a redo says what it had to skip', async () => {
  const notes = (first: string, pin: number) => `${first}\n\n\n\n\npin ${pin}`
  const edits = [{ oldText: '12', newText: '13' }]
  await using model = await startModelServer([
    { calls: [{ name: 'edit_file', args: { file_path: 'Notes/a.txt', edits } }] },
    { say: 'Shall I go on?' },
  ])
  const extra = { ...modelSettings(model.url), agentMode: 'auto' }
  const { page, home } = await testApp({ settings: { extra } })
  await openProject(page, home.makeProject('Notes', { 'a.txt': notes('notes', 12) }))
  await say(page, 'Next pin.')
  await untilAnswered(page, 'Shall I go on?')
  await expect.poll(() => shownText(page)).toBe(notes('notes', 13))

  await moveCaret(page, 1, 1)
  await page.keyboard.type('#')
  await composerOf(page).press('ControlOrMeta+u')
  await expect.poll(() => shownText(page)).toBe(notes('#notes', 12))

  await moveCaret(page, 6, 7)
  await page.keyboard.type('0')
  await chatButton(page, 'ai.undo.redo').click()
  await page.getByText(tApp('ai.redo.incomplete')).waitFor()
  expect(await shownText(page)).toBe(notes('#notes', 120))
})

test('what it compiles is for the board that the user picks before allowing it', async () => {
  await using model = await startModelServer([
    { calls: [{ name: 'plugin_arduino-cli-toolchain_compile', args: {} }] },
    { say: 'Shall I go on?' },
  ])
  const { page, home } = await testApp({ settings: { extra: modelSettings(model.url) } })
  await openProject(page, home.makeSketch('Fan'))
  await say(page, 'Does it compile?')
  await chatButton(page, 'ai.approval.allowOnce').waitFor()
  expect(await page.getByText('{}', { exact: true }).count()).toBe(0)
  await pickBoard(page, 'Arduino UNO')
  await chatButton(page, 'ai.approval.allowOnce').click()
  await untilAnswered(page, 'Shall I go on?')
  expect(model.requests.at(-1)?.body.messages.at(-1)?.content).toContain('COMPILE OK')
})
