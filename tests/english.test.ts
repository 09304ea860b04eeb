/** Who works in English reads English: on the screens, in the steps of the chat and in the files that the program writes. */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Reply } from '@larkspan/model-server/script.ts'
import { startModelServer } from '@larkspan/model-server/startModelServer.ts'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { chatButton, chatOf, modelSettings, say, untilAnswered } from './support/chatActions.ts'
import { testApp } from './support/testApp.ts'
import { visitScreens } from './support/visitScreens.ts'

/** Each text, tooltip and label with a Chinese letter. */
const chineseOn = (page: Page): Promise<string[]> =>
  page.evaluate(() => {
    const han = /[\p{Script=Han}\u3000-\u303f\uff00-\uffef]/u
    const attributes = ['title', 'aria-label', 'placeholder', 'alt', 'value']
    const shown = [...document.querySelectorAll('body *:not(script, style)')].flatMap((element) => [
      ...[...element.childNodes].filter((node) => node.nodeType === 3).map((node) => node.textContent ?? ''),
      ...attributes.map((name) => element.getAttribute(name) ?? ''),
    ])
    return shown.filter((text) => han.test(text))
  })

test('no screen shows Chinese', { timeout: 480_000 }, async () => {
  await using model = await startModelServer(() => ({ say: 'A semicolon is missing.' }))
  const app = await testApp({ settings: { extra: modelSettings(model.url) } })
  const found: Record<string, string[]> = {}
  await visitScreens(app, async (screen) => {
    const texts = await chineseOn(app.page)
    if (texts.length > 0) found[screen] = texts
  })
  expect(found).toEqual({})
})

const board = { role: 'mcu', part: 'Arduino Uno R3', source: { url: 'https://example.com/uno' } }

/** The common tools, each once in a way that works; then some that fail. */
const CALLS: [name: string, args?: Record<string, unknown>][] = [
  ['todo_write', { todos: [{ id: 's1', title: 'Build a lamp', status: 'in_progress' }] }],
  ['list_files', { path: 'Lamp' }],
  ['read_file', { file_path: 'Lamp/firmware/firmware.ino' }],
  ['search_files', { pattern: 'delay' }],
  ['find_files', { pattern: '**/*.ino' }],
  ['write_file', { file_path: 'Lamp/firmware/pins.h', content: 'const int LED = 13;\n' }],
  ['edit_file', { file_path: 'Lamp/firmware/pins.h', edits: [{ oldText: '13', newText: '12' }] }],
  ['delete_file', { file_path: 'Lamp/firmware/pins.h' }],
  ['terminal', { command: 'echo hello' }],
  ['git_status'],
  ['code_symbols', { query: 'loop' }],
  ['remember', { name: 'Pins (Uno)', description: 'Where the LED is', content: 'The LED is on pin 13.' }],
  ['list_memories'],
  ['skill_list'],
  ['list_plugins'],
  ['propose_criteria', { criteria: [{ text: 'Blinks twice a second', verify: 'auto' }], summary: 'A lamp.' }],
  ['propose_shape', { dims: { w: 60, h: 40, d: 45 }, views: [] }],
  ['propose_bom', { items: [board], constraints: { power: { supply: '5V' } } }],
  ['tool_search', { query: 'select_board compile list_ports' }],
  ['plugin_arduino-cli-toolchain_select_board', { query: 'arduino:avr:uno' }],
  ['plugin_arduino-cli-toolchain_compile'],
  ['record_evidence', { claim: 'Blinks', result: 'pass', covers: ['c1'], does_not_cover: ['A real LED'] }],
  ['build_package'],
  ['read_file', { file_path: 'Lamp/gone.h' }],
  ['edit_file', { file_path: 'Lamp/spec.md', edits: [{ oldText: 'gone', newText: '' }] }],
  ['schedule_create', { name: 'Nightly' }],
]

test('no step of the chat and no file that the program writes is Chinese', { timeout: 240_000 }, async () => {
  const calls = CALLS.map(([name, args = {}]): Reply => ({ calls: [{ name, args }] }))
  await using model = await startModelServer([
    { calls: [{ name: 'create_project', args: { name: 'Lamp', type: 'product' } }] },
    { say: 'Shall I go on?' },
    ...calls,
    { say: 'Is it bright enough?' },
  ])
  const { page, home } = await testApp({
    settings: { extra: { ...modelSettings(model.url), agentMode: 'auto' } },
  })
  page.setDefaultTimeout(100_000) // one wait covers a compile
  await say(page, 'A lamp.')
  await untilAnswered(page, 'Shall I go on?')
  // The page opens the new project a little later, and only then the next message belongs to it.
  await page.getByRole('treeitem', { name: 'spec.md' }).waitFor()
  await say(page, 'Yes.')
  await chatButton(page, 'ai.approval.allowOnce').click() // for the deletion
  await untilAnswered(page, 'Is it bright enough?')
  expect(JSON.stringify(model.requests.at(-1)?.body)).toContain('Reply in English')

  const closed = chatOf(page).getByRole('article').locator('[aria-expanded=false]')
  while (await closed.count()) await closed.first().click()
  expect(await chineseOn(page)).toEqual([])

  const folders = [home.workspace, join(home.dataFolder, 'memory')]
  const files = folders.flatMap((folder) =>
    readdirSync(folder, { recursive: true, withFileTypes: true })
      .filter((entry) => entry.isFile())
      .map((entry) => join(entry.parentPath, entry.name)),
  )
  expect(files.join()).toContain('hardware-package/README.md')
  expect(files.filter((file) => /\p{Script=Han}/u.test(readFileSync(file, 'utf8')))).toEqual([])
})
