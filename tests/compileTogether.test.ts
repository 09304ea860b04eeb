/** The user and the agent build at the same time, with one Arduino CLI. */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { tApp } from '@larkspan/core/i18n/appTexts.ts'
import type { Reply } from '@larkspan/model-server/script.ts'
import { startModelServer } from '@larkspan/model-server/startModelServer.ts'
import { SerialPort } from 'serialport'
import { expect, onTestFinished, test } from 'vitest'
import { startVirtualBoard } from '../tools/virtual-board/startVirtualBoard.ts'
import { build, outputTab, toolbarButton, verdict } from './support/buildActions.ts'
import { modelSettings, say, untilAnswered } from './support/chatActions.ts'
import { testApp } from './support/testApp.ts'
import { openProject } from './support/userActions.ts'

const UNO = 'arduino:avr:uno'
const saying = (text: string) =>
  `void setup() { Serial.begin(9600); Serial.println("${text}"); }\nvoid loop() {}\n`

async function boardSays(path: string, text: string) {
  const port = new SerialPort({ path, baudRate: 9600 })
  let said = ''
  port.on('data', (bytes) => (said += bytes))
  await expect.poll(() => said, { timeout: 20_000 }).toBe(`${text}\r\n`)
  port.close()
}

test('an upload writes what its own build has compiled, whatever was compiled since', async () => {
  const board = await startVirtualBoard()
  onTestFinished(board.stop)
  const { page, home } = await testApp({ env: board.env })
  const projectPath = home.makeSketch('Lamp', { 'Lamp.ino': saying('mine') })
  await openProject(page, projectPath)
  const run = (step: string, buildId: string) =>
    page.evaluate(([step, params, id]) => toolchainAPI.capability.run(step, params, id), [
      step,
      { projectPath, fqbn: UNO, port: board.port, forUpload: true },
      buildId,
    ] as const)

  expect(await run('compile', 'first')).toMatchObject({ ok: true })
  writeFileSync(join(projectPath, 'Lamp.ino'), saying('theirs'))
  expect(await run('compile', 'second')).toMatchObject({ ok: true })
  expect(await run('upload', 'first')).toMatchObject({ ok: true, text: 'UPLOAD OK.' })
  await boardSays(board.port, 'mine')
})

test('a changed setting restarts the CLI after the build that is running, not in its midst', async () => {
  const { page, home } = await testApp()
  await openProject(
    page,
    home.makeSketch('Lamp', { 'Lamp.ino': saying('hello'), 'project.yaml': `default_fqbn: ${UNO}\n` }),
  )
  await toolbarButton(page, tApp('toolbar.compile')).click()
  await outputTab(page)
    .getByText(/Compiling/)
    .first()
    .waitFor()
  await page.evaluate(() => {
    const patch = {
      environment: { arduino: { additionalUrls: ['http://127.0.0.1:9/package_x_index.json'] } },
    }
    return roreruzOZI.plugins.setSettings('arduino-cli-toolchain', patch)
  })
  expect(await verdict(page)).toBe('Compilation successful')
  expect(await build(page, 'Compile')).toBe('Compilation successful')
})

test("the user's upload and the agent's compiles leave each other alone", async () => {
  const compile = { calls: [{ name: 'plugin_arduino-cli-toolchain_compile', args: { fqbn: UNO } }] }
  const steps: Reply[] = [
    { calls: [{ name: 'tool_search', args: { query: 'compile' } }] },
    ...Array.from({ length: 6 }, () => compile),
  ]
  const upload = Promise.withResolvers<void>()
  await using model = await startModelServer(async (_request, index) => {
    if (index > 0) await upload.promise
    return steps[index] ?? { say: 'All compiled.' }
  })
  const board = await startVirtualBoard()
  onTestFinished(board.stop)
  const settings = { extra: { ...modelSettings(model.url), agentMode: 'auto' } }
  const { page, home } = await testApp({ settings, env: board.env })
  const defaults = `default_fqbn: ${UNO}\ndefault_port: ${board.port}\n`
  await openProject(page, home.makeSketch('Lamp', { 'Lamp.ino': saying('hello'), 'project.yaml': defaults }))

  await say(page, 'Compile it again and again.')
  await expect.poll(() => model.requests.length).toBeGreaterThan(1)
  await toolbarButton(page, tApp('toolbar.upload')).click()
  await toolbarButton(page, tApp('toolbar.cancel')).waitFor()
  upload.resolve()
  // The agent's next build may take the verdict's place at once.
  await page
    .locator('.compile__state, .toast')
    .getByText(tApp('compile.uploaded'))
    .first()
    .waitFor({ timeout: 90_000 })
  await boardSays(board.port, 'hello')
  await untilAnswered(page, 'All compiled.')
  const answers = JSON.stringify(model.requests.at(-1)?.body.messages)
  expect(answers.match(/COMPILE OK/g)).toHaveLength(6)
})
