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
