import { expect, onTestFinished, test, vi } from 'vitest'
import { fakeCore } from '../../base/testing/fakeBridge.ts'
import { Workspace } from './Workspace.ts'

vi.mock('../../base/bridge.ts', () => import('../../base/testing/fakeBridge.ts'))

test('the last board cannot be deleted', async () => {
  const types = { uno: 'arduino-uno', led: 'led', nano: 'arduino-nano' }
  const parts = Object.entries(types).map(([id, type]) => ({ id, type: `wokwi-${type}` }))
  fakeCore.answer('project:readFile', () => JSON.stringify({ parts }))
  const workspace = new Workspace('/p')
  onTestFinished(workspace.document.open())
  const partIds = () => workspace.state.diagram.parts.map(({ id }) => id)
  await expect.poll(partIds).toEqual(['uno', 'led', 'nano'])
  for (const selectedParts of [['uno'], ['led', 'nano']]) {
    workspace.select({ selectedParts })
    workspace.deleteSelected()
  }
  expect(partIds()).toEqual(['nano'])
})

test('a new part lies beside what is there, turned parts too', async () => {
  const parts = [{ id: 'r1', type: 'wokwi-resistor', left: 260, top: 265, rotate: 90 }]
  fakeCore.answer('project:readFile', () => JSON.stringify({ parts }))
  const workspace = new Workspace('/p')
  onTestFinished(workspace.document.open())
  await expect.poll(() => workspace.state.diagram.parts.length).toBe(1)
  const placed = [{ part: parts[0]!, box: { left: 260, top: 265, w: 60, h: 10, rotate: 90 } }]
  const element = { clientWidth: 600, clientHeight: 400 }
  workspace.mat = { element, layout: { placed } } as unknown as NonNullable<Workspace['mat']>
  workspace.addPart('wokwi-pushbutton')
  expect(workspace.state.diagram.parts.at(-1)).toMatchObject({ left: 300, top: 170 })
})

test('the arrow keys move what is chosen; holding one down is undone at once', async () => {
  const parts = [{ id: 'led', type: 'wokwi-led', left: 13, top: 0 }]
  fakeCore.answer('project:readFile', () => JSON.stringify({ parts }))
  const workspace = new Workspace('/p')
  onTestFinished(workspace.document.open())
  await expect.poll(() => workspace.state.diagram.parts.length).toBe(1)
  const press = (x: number, y: number, how = {}) =>
    workspace.moveSelected(x, y, { isFine: false, isRepeated: false, ...how })
  const place = () => workspace.state.diagram.parts.map(({ left, top }) => [left, top])[0]
  press(1, 0)
  expect(place()).toEqual([13, 0])

  workspace.select({ selectedParts: ['led'] })
  press(0, -1)
  press(0, 1, { isFine: true })
  expect(place()).toEqual([13, 1])
  press(1, 0)
  press(1, 0, { isRepeated: true })
  expect(place()).toEqual([30, 1])
  workspace.undo()
  expect(place()).toEqual([13, 1])
})

test('a part whose label is being written stays selected when the agent changes the circuit', async () => {
  const disk = (...ids: string[]) => {
    const text = JSON.stringify({ parts: ids.map((id) => ({ id, type: 'wokwi-led' })) })
    fakeCore.answer('project:readFile', () => text)
  }
  disk('led1', 'led2')
  const workspace = new Workspace('/p')
  onTestFinished(workspace.document.open())
  await expect.poll(() => workspace.state.diagram.parts.length).toBe(2)
  workspace.select({ selectedParts: ['led1', 'led2'] })
  disk('led1', 'led3', 'led4')
  await workspace.document.reloadDiagram()
  expect(workspace.state.selectedParts).toEqual(['led1'])
})
