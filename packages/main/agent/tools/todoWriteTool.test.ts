import { buildPlanFromSubmission, planStore } from '@larkspan/engine/plans/planStore.ts'
import { beforeEach, expect, test } from 'vitest'
import { readAnswer } from '../../base/tools/testing/readAnswer.ts'
import { freshProfile } from '../../toolchain/plugins/testing/freshProfile.ts'
import { createExecuteTool } from './createExecuteTool.ts'

const scope = { workspacePath: '/w', projectPath: '', fqbn: '', port: '' }
const execute = createExecuteTool({ scope, signal: new AbortController().signal, sessionId: 'chat' })
const write = async (...todos: unknown[]) =>
  readAnswer('todo_write', await execute('todo_write', { todos }, {}))

beforeEach(() => planStore.removePlan('chat'))

test('each task of a chat gets a list with its own titles, and a finished step can be reopened', async () => {
  const { sent } = freshProfile()
  expect(await write({ title: 'Read DHT22', status: 'in_progress', activeForm: 'Reading' })).toContain(
    '- [~] s1 Read DHT22（Reading）',
  )
  const unknown = ['1', '2', '3', '4', '5', '6'].map((id) => ({ id, title: 'Other', status: 'pending' }))
  // The list is still open, so the new titles do not start another one. The items are taken as
  // marks on existing steps, and all six ids are unknown.
  expect(await write(...unknown)).toBe('Error: 步骤 id 无效：1, 2, 3, 4, 5, 6（现有步骤：s1）')
  expect(await write({ id: 's1', status: 'completed' })).toBe('任务清单已全部完成。')
  // The list is finished, but no title is given, so the old step is reopened.
  expect(await write({ id: 's1', status: 'pending' })).toContain('- [ ] s1 Read DHT22')
  await write({ id: 's1', status: 'skipped' })
  // Skipping the only step also finishes the list. The id is s1 again, yet the different title
  // makes it a new list.
  expect(await write({ id: 's1', title: 'Add WiFi', status: 'pending' })).toContain('- [ ] s1 Add WiFi')
  expect(sent('ai:planUpdate').at(-1)).toMatchObject({ sessionId: 'chat', steps: [{ title: 'Add WiFi' }] })
})

test('a refused plan does not stand in the way of a list', async () => {
  buildPlanFromSubmission('chat', '1. Rewrite everything')
  planStore.rejectPlan('chat')
  expect(await write({ id: 'a', title: 'Mend one line', status: 'pending' })).toContain('a Mend one line')
})

test('a list that was left open is gone on with by its ids, and makes way for one with other titles', async () => {
  await write({ title: 'Wire', status: 'pending' }, { title: 'Flash', status: 'pending' })
  planStore.leaveOpen('chat')
  // An item without a title goes on with the list that was left open, and its other step is still
  // there.
  expect(await write({ id: 's2', status: 'completed' })).toContain('- [ ] s1 Wire')
  planStore.leaveOpen('chat')
  // 0/1 shows that both old steps are gone and not merely joined by a third.
  expect(await write({ id: 's1', title: 'Add WiFi', status: 'pending' })).toMatch(
    /0\/1.*\n- \[ \] s1 Add WiFi$/s,
  )
})

test.each([
  ['no item', []],
  ['an item that is none', [null]],
  ['two in progress', Array(2).fill({ status: 'in_progress' })],
])('a list with %s is refused', async (_what, todos) => {
  expect(await write(...todos)).toMatch(/^Error: 工具 todo_write 参数无效/)
  // The checks come before the store is touched, so a refused call leaves no half-made list.
  expect(planStore.getPlan('chat')).toBeNull()
})
