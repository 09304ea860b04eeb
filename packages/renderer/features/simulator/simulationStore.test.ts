import type { ProjectInfo } from '@larkspan/core/types/project.ts'
import type { SimWorkerMessage } from '@larkspan/emulator/messages.ts'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { t } from '../../base/i18n/text.ts'
import { preferences } from '../../base/state/preferences.ts'
import { diskError, fakeCore } from '../../base/testing/fakeBridge.ts'
import { editorStore } from '../editor/editorStore.ts'
import { followSimulation } from './followSimulation.ts'
import { SerialLog } from './SerialLog.ts'
import { simulationStore } from './simulationStore.ts'

vi.mock('../../base/bridge.ts', () => import('../../base/testing/fakeBridge.ts'))

const state = simulationStore.getState
const LONG_RUN = {
  type: 'status',
  running: true,
  cycles: 32e6,
  activity: { pinChanges: 4, parts: ['led1'], serialBytes: 0 },
} satisfies SimWorkerMessage
const reports = () => fakeCore.requests.filter(({ channel }) => channel === 'sim:recordPass')
let workerSays: (message: SimWorkerMessage) => void

vi.stubGlobal('window', new EventTarget())
vi.stubGlobal(
  'Worker',
  class {
    onmessage = (_: object) => {}
    postMessage() {
      workerSays = (data) => this.onmessage({ data })
    }
    terminate() {}
  },
)

beforeEach(() => {
  state().dispose()
  fakeCore.reset()
  fakeCore.answer('project:readFile', () => '{"parts":[]}')
  fakeCore.answer('sim:loadFirmware', () => ({ ok: true, file: 'build/a.hex', text: ':00' }))
  fakeCore.answer('sim:recordPass', () => ({ ok: true, recorded: true, id: 'ev-0001' }))
  editorStore.setState({ project: { path: '/p' } as ProjectInfo })
})

test("the old firmware's last words are no run of the new one", async () => {
  await state().refresh()
  workerSays({ type: 'loaded' })
  await state().run()
  await state().refresh()
  workerSays(LONG_RUN)
  expect([reports(), state().running, state().ready]).toEqual([[], false, false])

  workerSays({ type: 'loaded' })
  await state().run()
  workerSays(LONG_RUN)
  workerSays(LONG_RUN)
  await expect.poll(() => state().evidence).toEqual({ state: 'recorded', id: 'ev-0001' })
  expect(reports()).toHaveLength(1)
})

test.each([
  ['missing', () => Promise.reject(diskError('ENOENT')), { isMissing: true }],
  ['blank', () => '\n', { isMissing: true }],
  ['broken', () => '{', { error: expect.stringContaining('diagram.json') }],
])('a diagram.json that is %s is called so', async (_, read, circuit) => {
  fakeCore.answer('project:readFile', read)
  await state().refresh()
  expect(state().circuit).toEqual(circuit)
})

test('a run that printed first is reported again when it moves a part, and once more for each other part', async () => {
  await state().refresh()
  workerSays({ type: 'loaded' })
  await state().run()
  const printed = { ...LONG_RUN, activity: { pinChanges: 0, parts: [], serialBytes: 9 } }
  const buzzed = { ...LONG_RUN, activity: { pinChanges: 9, parts: ['led1', 'buzzer1'], serialBytes: 9 } }
  for (const status of [printed, printed, LONG_RUN, LONG_RUN, buzzed, buzzed]) workerSays(status)
  expect(reports().map(({ input }) => input.pinChanges)).toEqual([0, 4, 9])
})

test('a run that may rest on chance is no evidence', async () => {
  await state().refresh()
  workerSays({ type: 'loaded' })
  await state().run()
  const faults = [{ kind: 'openButtons' as const, ids: ['btn1'] }]
  workerSays({ ...LONG_RUN, activity: undefined, faults })
  expect([reports(), state().faults]).toEqual([[], faults])
  workerSays({ ...LONG_RUN, faults: [] })
  expect([reports().length, state().faults]).toEqual([1, []])
})

test('Run is not offered while the firmware is being read anew', async () => {
  await state().refresh()
  workerSays({ type: 'loaded' })
  const reading = state().refresh()
  expect(state().ready).toBe(false)
  await reading
})

test('a project that is left while it is read leaves nothing behind', async () => {
  const reading = state().refresh()
  state().dispose()
  await reading
  expect(state().circuit).toBeUndefined()
})

test('a circuit that is saved in its tab is read anew for the serial monitor, which can run it', async () => {
  let disk = '{"parts":[]}'
  fakeCore.answer('project:readFile', () => disk)
  fakeCore.answer('project:save', ({ content }) => void (disk = content))
  onTestFinished(followSimulation())
  await state().refresh()
  workerSays({ type: 'loaded' })
  const { openFile, updateFileContent, saveCurrentFile } = editorStore.getState()
  openFile('/p/diagram.json', disk)
  updateFileContent('/p/diagram.json', '{"parts":[{"id":"a","type":"wokwi-led"}]}')
  await saveCurrentFile()
  await expect.poll(() => state().circuit?.diagram?.parts).toHaveLength(1)
})

test('what is wrong with the circuit is said in the language that the user switches to', async () => {
  onTestFinished(followSimulation())
  preferences.setState({ language: 'zh-CN' })
  fakeCore.answer('project:readFile', () => '{')
  await state().refresh()
  preferences.setState({ language: 'en' })
  await expect.poll(() => state().circuit?.error).toMatch(/not valid JSON/)
})

test('only a build of the open project takes the place of what is loaded', async () => {
  onTestFinished(followSimulation())
  await state().refresh()
  workerSays({ type: 'loaded' })
  const isReadyAfterBuildOf = (projectPath: string) => {
    const build = { buildId: 'b', projectPath }
    fakeCore.send('compile:onComplete', { ...build, success: true, errors: [], outputLines: [] })
    return state().ready
  }
  expect(['/q', '/p/firmware'].map(isReadyAfterBuildOf)).toEqual([true, false])
})

test.each([
  ['is missing', () => Promise.reject(diskError('ENOENT')), undefined],
  ['cannot be read', () => Promise.reject(diskError('EACCES')), t('sim.readFailed', { message: 'EACCES' })],
  [
    'is for another board',
    () => '{"parts":[{"id":"m","type":"wokwi-arduino-mega"}]}',
    t('sim.unsupportedBoard', { board: 'arduino-mega' }),
  ],
])('nothing is loaded when the diagram %s', async (_, read, error) => {
  fakeCore.answer('project:readFile', read)
  await state().refresh()
  expect([state().circuit?.error, state().circuit?.firmware, state().sendSerial('a')]).toEqual([
    error,
    undefined,
    false,
  ])
})

test('a character that comes in two pieces is one character', async () => {
  await state().refresh()
  workerSays({ type: 'loaded' })
  for (const byte of new TextEncoder().encode('温度\r\n°'))
    workerSays({ type: 'serial', bytes: Uint8Array.of(byte) })
  await expect.poll(() => state().serial.lines).toEqual(['温度\n', '°'])
})

test.each([
  [
    ['a\r', '\nb'],
    ['a\n', 'b'],
  ],
  [
    ['a\r', 'b\rc\n'],
    ['a\n', 'b\n', 'c\n'],
  ],
  [['x'.repeat(2001)], [`${'x'.repeat(2000)}\n`, 'x']],
])('serial text becomes lines, case %#', (chunks, lines) => {
  const log = new SerialLog()
  expect(chunks.map((chunk) => log.add(chunk).lines).at(-1)).toEqual(lines)
})
