import { beforeEach, expect, test, vi } from 'vitest'
import { uiStore } from '../../base/state/uiStore.ts'
import { fakeCore } from '../../base/testing/fakeBridge.ts'
import { createProject } from './createProject.ts'

vi.mock('../../base/bridge.ts', () => import('../../base/testing/fakeBridge.ts'))

const sent = (channel: string) =>
  fakeCore.requests.filter((sent) => sent.channel === channel).map((sent) => sent.input)

beforeEach(() => {
  fakeCore.reset()
  fakeCore.answer('project:new', ({ name, path }) => ({ name, path: `${path}/${name}`, files: [] }))
})

test.each([
  ['D:\\work\\\\', 'D:\\work'],
  ['D:\\', 'D:\\'],
  ['/', '/'],
])('the location %s is sent as %s', async (location, path) => {
  await createProject({ name: 'a', location, type: 'generic' })
  expect(sent('project:new')).toEqual([{ name: 'a', path, type: 'generic' }])
})

test.each(['product', 'files'] as const)('from %s, a new product is shown there', async (panel) => {
  uiStore.getState().setLeftPanelTab(panel)
  await createProject({ name: 'a', location: '/w', type: 'product' })
  expect(uiStore.getState().leftPanelTab).toBe(panel)
})

test('the active interpreter changes only when the user chose one', async () => {
  const order = { name: 'a', location: '/w', type: 'python' }
  await createProject(order)
  await createProject({ ...order, interpreter: { language: 'python', path: '/bin/py' } })
  expect(sent('interpreters:setActive')).toEqual([{ lang: 'python', path: '/bin/py' }])
})
