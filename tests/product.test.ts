/** From an idea to a package: the agent proposes, the user confirms, and the board follows the files. */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { tApp } from '@larkspan/core/i18n/appTexts.ts'
import type { Reply } from '@larkspan/model-server/script.ts'
import { startModelServer } from '@larkspan/model-server/startModelServer.ts'
import { expect, test } from 'vitest'
import { composerOf, modelSettings, say, untilAnswered } from './support/chatActions.ts'
import { openProduct, showSimulator, simButton } from './support/simulatorActions.ts'
import { testApp } from './support/testApp.ts'

const SKETCH = 'void setup() { pinMode(13, OUTPUT); }\nvoid loop() { PINB = 32; delay(100); }\n'
const VIEW = '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 9 9"><path d="M1 8H8L4 1Z"/></svg>'
const CORNERS = ['0 0 0', '60 0 0', '30 40 0', '30 15 45']
const FACETS = ['021', '013', '123', '203'].map((corners) => {
  const vertices = [...corners].map((corner) => `vertex ${CORNERS[Number(corner)]}`)
  return `facet normal 0 0 0 outer loop ${vertices.join(' ')} endloop endfacet`
})

const call = (name: string, args: Record<string, unknown> = {}): Reply => ({ calls: [{ name, args }] })
const write = (file: string, content: string) => call('write_file', { file_path: `Lamp/${file}`, content })
const board = { role: 'mcu', part: 'Arduino Uno R3', source: { url: 'https://example.com/uno' } }
const led = { part: 'Red LED', qty: 2, source: { type: 'store', url: 'https://example.com/led' } }

const SCRIPT: Reply[] = [
  call('propose_criteria', {
    criteria: [{ text: 'Blinks five times a second', verify: 'auto' }],
    summary: 'A **lamp**.',
  }),
  { say: 'Criteria proposed.' },
  write('design/case.stl', `solid case\n${FACETS.join('\n')}\nendsolid case\n`),
  write('design/views/iso.svg', VIEW),
  call('propose_shape', {
    dims: { w: 60, h: 40, d: 45 },
    mesh: './design/case.stl',
    views: [{ kind: 'iso', file: 'design/views/iso.svg' }],
  }),
  { say: 'Is this shape right?' }, // after a write, only a question ends a turn without a check
  call('propose_bom', { items: [board, { ...led, source: {} }] }),
  call('propose_bom', {
    items: [board, led],
    constraints: { power: { supply: '5V' }, pins: [{ pin: 'D13', use: 'LED' }] },
  }),
  { say: 'Parts proposed.' },
  call('read_file', { file_path: 'Lamp/firmware/firmware.ino' }),
  write('firmware/firmware.ino', SKETCH),
  call('tool_search', { query: 'select_board compile' }),
  call('plugin_arduino-cli-toolchain_select_board', { query: 'arduino:avr:uno' }),
  call('plugin_arduino-cli-toolchain_compile'),
  { say: 'Over to you.' },
  call('record_evidence', {
    claim: 'It blinks (ev-0002)',
    result: 'pass',
    covers: ['c1'],
    does_not_cover: ['A real LED'],
  }),
  call('build_package'),
  { say: 'Packaged.' },
]

test('a product goes through its five stages to a package, which goes stale when a part changes', async () => {
  await using model = await startModelServer(SCRIPT)
  const app = await testApp({ settings: { extra: { ...modelSettings(model.url), agentMode: 'auto' } } })
  const { page, pageErrors } = app
  page.setDefaultTimeout(100_000) // one wait covers a compile
  const folder = await openProduct(app)
  const button = (name: string) => page.getByRole('button', { name }).first()
  const showBoard = () => page.getByRole('tab', { name: tApp('product.tab') }).click()
  const untilDone = (count: number) =>
    page
      .locator('.stage-rail__stage[data-state="done"]')
      .nth(count - 1)
      .waitFor()
  const confirmCard = () =>
    page
      .getByRole('region', { name: tApp('product.proposal.tag') })
      .getByRole('button')
      .last()
      .click()
  const ask = (wish: string, answer: string) => say(page, wish).then(() => untilAnswered(page, answer))

  await showBoard()
  await composerOf(page).fill('A lamp that')
  await button(tApp('product.idea.ask')).click()
  await composerOf(page).getByText(tApp('product.idea.starter')).waitFor()
  await button(tApp('ai.setAside.bringBack')).click()
  await composerOf(page).getByText('A lamp that', { exact: true }).waitFor()
  await ask('A blinking lamp', 'Criteria proposed.')
  await button(tApp('product.idea.confirm')).click()
  await untilDone(1)

  await ask('Give it a case', 'Is this shape right?')
  await page.getByText(tApp('product.mesh.ok')).waitFor()
  await confirmCard()
  await untilDone(2)

  await ask('Choose the parts', 'Parts proposed.')
  await confirmCard()
  await untilDone(3)

  await ask('Write the firmware', 'Over to you.')
  await untilDone(4)
  await showSimulator(page)
  await simButton(page, 'sim.run').click()
  await page.getByText('ev-0002').waitFor()
  await showBoard()

  await ask('Package it', 'Packaged.')
  await untilDone(5)
  await page.getByTitle(tApp('product.package.readyHint')).waitFor()
  // Builds and runs prove nothing of a criterion, and leave the room to what does.
  expect(await page.locator('.coverage__dot').count()).toBe(1)
  const lastRequest = JSON.stringify(model.requests.at(-1)?.body)
  expect(lastRequest).toContain('焦点阶段：联调')
  expect(readdirSync(join(folder, 'hardware-package/artifacts'))).toContain('firmware.ino.hex')
  const wiring = readFileSync(join(folder, 'hardware-package/wiring.svg'), 'utf8')
  const widthOf = (svg: string) => {
    const image = Object.assign(new Image(), { src: `data:image/svg+xml,${encodeURIComponent(svg)}` })
    return image.decode().then(() => image.naturalWidth)
  }
  expect(await page.evaluate(widthOf, wiring)).toBe(520)

  writeFileSync(join(folder, 'bom.json'), JSON.stringify({ items: [board] }))
  await button(tApp('product.package.stale')).waitFor()
  await page.getByRole('button', { name: tApp('product.refresh'), exact: true }).press('4')
  await page
    .getByRole('tabpanel', { name: tApp('ai.stage.software') })
    .getByText('firmware.ino')
    .click()
  await page.locator('.monaco-editor .view-lines', { hasText: 'PINB' }).waitFor()
  expect(pageErrors).toEqual([])
})
