/** The core's side of compiling, uploading and exporting, through the real program with the real tools. */

import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { tMain } from '@larkspan/core/i18n/mainTexts.ts'
import type { CapabilityParams, CompileResult } from '@larkspan/core/types/build.ts'
import type { Page } from 'playwright-core'
import { SerialPort } from 'serialport'
import { expect, onTestFinished, test } from 'vitest'
import { startVirtualBoard } from '../tools/virtual-board/startVirtualBoard.ts'
import type { App } from './support/App.ts'
import type { Files } from './support/Home.ts'
import { stuckSketch } from './support/stuckSketch.ts'
import { testApp } from './support/testApp.ts'

const UNO = 'arduino:avr:uno'
const NANO = 'arduino:avr:nano'
const sketch = (setup = '') => `void setup() {\n  ${setup}\n}\n\nvoid loop() {}\n`

/** Makes a project the current one. */
async function useProject({ home, page }: App, name: string, files: Files): Promise<string> {
  const path = home.makeSketch(name, files)
  await page.evaluate(async (path) => void (await roreruzOZI.project.setCurrent(path)), path)
  return path
}

/** Runs a capability, and answers with all that the page heard meanwhile. */
function run(page: Page, capability: 'compile' | 'upload', params: CapabilityParams) {
  return page.evaluate(
    async ([capability, params]) => {
      const heard = { output: [] as string[], percents: [] as number[], result: {} as CompileResult }
      const stops = [
        roreruzOZI.compile.onOutput((event) => 'line' in event && heard.output.push(event.line)),
        roreruzOZI[capability].onProgress(({ percent }) => heard.percents.push(percent)),
        roreruzOZI.compile.onComplete((result) => (heard.result = result)),
      ]
      const answer = await toolchainAPI.capability.run(capability, params)
      for (const stop of stops) stop()
      return { ...heard, answer }
    },
    [capability, params] as const,
  )
}

const setProcessor = (page: Page, projectPath: string, value: string) =>
  page.evaluate(
    ([value, path]) => toolchainAPI.devicePanel.setOption('cpu', value, path),
    [value, projectPath],
  )

test('a failure without a compiler error still tells its reason', async () => {
  const app = await testApp()
  const projectPath = await useProject(app, 'Big', {
    'Big.ino': `volatile char big[1900];\n${sketch('big[PINB]++; Serial.begin(9600);')}`,
  })
  const cases: [params: CapabilityParams, reason: string][] = [
    [{ fqbn: 'arduino UNO' }, 'is not within region `data'],
    [{ fqbn: 'arduino:avr:nope' }, 'board arduino:avr:nope not found'],
    [{ fqbn: 'Arduino Pro Mini' }, tMain('build.invalidBoard', 'en', { fqbn: 'Arduino Pro Mini' })],
    [{ fqbn: 'Arduino MKR Zero' }, 'arduino:samd@1.8.14 must be downloaded'],
    [{ fqbn: UNO, sketch_path: 'Nowhere' }, 'Project path not found: Nowhere'],
    [{ fqbn: UNO, sketch_path: app.home.makeProject('Named', { 'other.ino': '' }) }, 'to Named.ino'],
  ]
  for (const [params, reason] of cases) {
    const { answer, result } = await run(app.page, 'compile', { projectPath, ...params })
    expect(answer).toMatchObject({ ok: false, text: expect.stringContaining(reason) })
    expect(result).toMatchObject({ success: false, errors: [{ message: expect.stringContaining(reason) }] })
  }
  expect(existsSync(join(projectPath, 'build'))).toBe(false)

  const moved = await run(app.page, 'compile', { projectPath: join(app.home.workspace, 'Moved'), fqbn: UNO })
  expect(moved.answer.error).toMatch(/^The project’s folder is gone: .*Moved$/)
})

test('a newer compile ends the compiler of the running one, and builds in the same folder', async () => {
  const app = await testApp()
  const { source, countCompilers } = stuckSketch(app.home)
  const projectPath = await useProject(app, 'Slow', { 'Slow.ino': source })

  const first = run(app.page, 'compile', { projectPath, fqbn: UNO })
  await expect.poll(countCompilers).toBe(1)
  writeFileSync(join(projectPath, 'Slow.ino'), sketch())
  const second = run(app.page, 'compile', { projectPath, fqbn: UNO })
  expect((await first).result).toMatchObject({ success: false, cancelled: true, errors: [] })
  expect((await second).answer).toMatchObject({ ok: true, text: expect.stringMatching(/^COMPILE OK\./) })
  expect(countCompilers()).toBe(0)
})

test('the firmware follows each change, also one to older files', async () => {
  const app = await testApp()
  const libraries = join(app.home.workspace, 'libraries')
  const projectPath = await useProject(app, 'Lamp', {
    'Lamp.ino': `#include <Angle.h>\n${sketch('PORTB = ANGLE + step();')}`,
    'one.cpp': '#include "Angle.h"\nint step() { return ANGLE; }\n',
  })
  const addLibrary = (name: string, angle: number) => {
    const header = join(libraries, name, 'Angle.h')
    mkdirSync(join(libraries, name), { recursive: true })
    writeFileSync(header, `#define ANGLE ${angle}\nint step();\n`)
    utimesSync(header, 1, 1)
  }
  const build = async () => {
    const { answer } = await run(app.page, 'compile', { projectPath, fqbn: UNO })
    expect(answer).toMatchObject({ ok: true })
    return readFileSync(join(projectPath, 'build/Lamp.ino.hex'), 'utf8')
  }
  addLibrary('Turn', 11)
  const turn = await build()
  renameSync(join(projectPath, 'one.cpp'), join(projectPath, 'two.cpp'))
  expect(await build()).toBe(turn)
  addLibrary('Angle', 22)
  const angle = await build()
  expect(angle).not.toBe(turn)
  addLibrary('Angle', 33)
  expect([turn, angle]).not.toContain(await build())
  addLibrary('Angle', 22)
  expect(await build()).toBe(angle)
  rmSync(join(libraries, 'Angle'), { recursive: true })
  expect(await build()).toBe(turn)
})

test('a flood of compiler output arrives whole, in few events', async () => {
  const app = await testApp()
  const lines = 20_000
  const projectPath = await useProject(app, '噪 音', {
    '噪 音.ino': `${'#error 太吵\n'.repeat(lines)}${sketch()}`,
  })
  const { output, result } = await run(app.page, 'compile', { projectPath, fqbn: UNO })
  expect(result.errors).toHaveLength(lines)
  expect(result.errors.at(-1)).toMatchObject({
    file: join(projectPath, '噪 音.ino'),
    line: lines,
    message: '#error 太吵',
  })
  expect(output.join('').match(/error: #error 太吵\n/g)).toHaveLength(lines)
  expect(output.length).toBeLessThan(lines / 20)
})

test("a sketch in the project's firmware folder is uploaded and exported with the project's options", async () => {
  const board = await startVirtualBoard()
  onTestFinished(board.stop)
  const app = await testApp({ env: board.env })
  const { page } = app
  const projectPath = await useProject(app, 'Lamp', {
    'firmware/firmware.ino': sketch('Serial.begin(9600); Serial.println(FLASHEND);'),
  })
  const params = { projectPath, sketch_path: join(projectPath, 'firmware'), port: board.port }

  await setProcessor(page, projectPath, 'atmega328old')
  const upload = await run(page, 'upload', { ...params, fqbn: NANO })
  expect(upload.answer).toMatchObject({ ok: true, text: 'UPLOAD OK.' })
  expect(upload.result).toMatchObject({
    operation: 'upload',
    outputLines: expect.arrayContaining([expect.stringContaining('-b57600')]),
  })
  expect([upload.percents[0], upload.percents.at(-1)]).toEqual([5, 100])
  expect(upload.output.join('')).toMatch(/Sketch uses \d+ bytes/)

  const port = new SerialPort({ path: board.port, baudRate: 9600 })
  let said = ''
  port.on('data', (bytes) => (said += bytes))
  await expect.poll(() => said).toBe('32767\r\n')
  port.close()

  const firmware = async () => {
    const exported = await page.evaluate(([path, fqbn]) => roreruzOZI.project.exportBinary(path, fqbn), [
      projectPath,
      NANO,
    ] as const)
    expect(exported).toEqual({
      buildPath: join(projectPath, 'build'),
      files: ['firmware.ino.elf', 'firmware.ino.hex'],
    })
    return readFileSync(join(exported.buildPath, 'firmware.ino.hex'), 'utf8')
  }
  const forOldBootloader = await firmware()
  await setProcessor(page, projectPath, 'atmega168')
  expect(await firmware()).not.toBe(forOldBootloader)

  writeFileSync(join(projectPath, 'firmware/firmware.ino'), sketch('lost();'))
  await expect(firmware()).rejects.toThrow(/firmware\.ino:2: .lost. was not declared/)
  expect(existsSync(join(projectPath, '.tmp_build'))).toBe(false)
})
