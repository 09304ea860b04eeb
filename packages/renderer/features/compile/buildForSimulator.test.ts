import type { ProjectInfo } from '@larkspan/core/types/project.ts'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { confirmStore } from '../../base/kit/askToConfirm.ts'
import { fakeCore } from '../../base/testing/fakeBridge.ts'
import { deviceSelectionStore } from '../device/deviceSelectionStore.ts'
import { editorStore, findTab } from '../editor/editorStore.ts'
import { followSimulation } from '../simulator/followSimulation.ts'
import { simulationStore } from '../simulator/simulationStore.ts'
import { toolchainStore } from '../toolchain/toolchainStore.ts'
import { buildForSimulator } from './buildForSimulator.ts'

vi.mock('../../base/bridge.ts', () => import('../../base/testing/fakeBridge.ts'))

const SOURCE = '/p/firmware/firmware.ino'
/** What the worker was told to load and to run, in order. */
const told: string[] = []
let isOld = false

vi.stubGlobal('window', new EventTarget())
vi.stubGlobal(
  'Worker',
  class {
    onmessage = (_: object) => {}
    postMessage({ type, hex }: { type: string; hex?: string }) {
      if (type === 'load') told.push(hex!)
      if (type === 'load') this.onmessage({ data: { type: 'loaded' } })
      if (type === 'run') told.push(type)
    }
    terminate() {}
  },
)

beforeEach(async () => {
  fakeCore.reset()
  let hex = ':old'
  isOld = true
  fakeCore.answer('project:readFile', ({ path }) => findTab(path)?.savedContent ?? '{"parts":[]}')
  fakeCore.answer('sim:loadFirmware', () => ({ ok: true, file: 'build/a.hex', text: hex }))
  fakeCore.answer('product:isBuildOld', () => isOld)
  fakeCore.answer('capability:run', ({ params, buildId }) => {
    const success = editorStore.getState().openFiles[0]?.content !== 'oops'
    if (success) hex = `:${params.fqbn}`
    const build = { buildId, projectPath: '/p', success, errors: [], outputLines: [] }
    fakeCore.send('compile:onComplete', build)
    return { ok: success, build }
  })
  toolchainStore.setState({ info: { needsBoard: true } as never })
  editorStore.setState({ project: { path: '/p', name: 'p' } as ProjectInfo })
  editorStore.getState().openFile(SOURCE, 'blink')
  onTestFinished(followSimulation())
  onTestFinished(buildForSimulator())
  await simulationStore.getState().refresh()
  told.length = 0
})

afterEach(() => editorStore.getState().closeFile(SOURCE))

const choose = (fqbn: string) => deviceSelectionStore.getState().select('board', fqbn)

test('Run starts what stands in the editor, and goes on after a pause with what it has', async () => {
  choose('arduino:avr:nano')
  editorStore.getState().updateFileContent(SOURCE, 'fade')
  await simulationStore.getState().run()
  expect(fakeCore.requests.findIndex(({ channel }) => channel === 'project:save')).toBeGreaterThan(0)
  expect(told).toEqual([':arduino:avr:nano', 'run'])

  simulationStore.setState({ cycles: 5 })
  await simulationStore.getState().run()
  simulationStore.setState({ cycles: 0 })
  isOld = false
  await simulationStore.getState().run()
  expect(told.slice(2)).toEqual(['run', 'run'])
})

test('after a build that has failed nothing old runs', async () => {
  choose('arduino:avr:uno')
  editorStore.getState().updateFileContent(SOURCE, 'oops')
  await simulationStore.getState().run()
  await expect.poll(() => told).toEqual([':old'])
})

test.each([
  [true, [':arduino:avr:uno', 'run']],
  [false, []],
])("a board that is not the circuit's is changed only with consent (%s)", async (isConfirmed, expected) => {
  choose('arduino:avr:mega')
  const running = simulationStore.getState().run()
  await vi.waitFor(() => confirmStore.getState().open!.answer(isConfirmed))
  await running
  expect(told).toEqual(expected)
})
