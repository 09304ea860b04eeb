import { type RequestChannel, readInput } from '@larkspan/core/channels/define.ts'
import { roreruzOZI } from '@larkspan/core/channels/index.ts'
import { expect, test } from 'vitest'
import { BACK_IN_REACH, buildBridge } from './buildBridge.ts'

/** A core process that records what it is asked and sends what the test tells it to. */
function startCore() {
  const asked: [channel: string, input: unknown][] = []
  const listeners = new Map<string, Set<(...values: unknown[]) => void>>()
  const bridge = buildBridge({
    ask: async (channel, input) => void asked.push([channel, input]),
    listen: (channel, callback) => {
      const all = listeners.get(channel) ?? new Set()
      listeners.set(channel, all.add(callback))
      return () => all.delete(callback)
    },
    pathOf: async (file) => file.name,
  })
  const send = (channel: string, ...values: unknown[]) => {
    for (const hear of listeners.get(channel) ?? []) hear(...values)
  }
  return { ...bridge, asked, send }
}

test('parameters become the keys of one record, and what is left out is absent', async () => {
  const { roreruzOZI: page, toolchainAPI: tools, asked } = startCore()
  await page.project.new('Blink', '/work')
  await page.ai.undoLastTurn('s1')
  await page.ai.undoLastTurn('s1', false)
  await page.ai.searchSessions('wifi', { limit: 5 })
  await page.agents.apply('s1')
  await page.config.setWorkspace('/work')
  await page.pty.open()
  await page.project.getRecent()
  await tools.backend.invoke('p', undefined, 'ping')
  expect(asked).toEqual([
    ['project:new', { name: 'Blink', path: '/work' }],
    ['ai:undoLastTurn', { sessionId: 's1', applyFiles: true }],
    ['ai:undoLastTurn', { sessionId: 's1', applyFiles: false }],
    ['ai:searchSessions', { query: 'wifi', limit: 5 }],
    ['agents:apply', { sessionId: 's1' }],
    ['config:set', { key: 'workspacePath', value: '/work' }],
    ['pty:open', {}],
    ['project:getRecent', undefined],
    ['backend:invoke', { pluginId: 'p', method: 'ping' }],
  ])
})

test('what rewrites files does not go out while the edits cannot be saved', async () => {
  const { roreruzOZI: page, asked, saveEditsWith } = startCore()
  saveEditsWith(() => Promise.reject(new Error('disk full')))
  await expect(page.ai.undoLastTurn('s1')).rejects.toThrow('disk full')
  await page.ai.undoLastTurn('s1', false) // of the conversation alone
  expect(asked).toEqual([['ai:undoLastTurn', { sessionId: 's1', applyFiles: false }]])
})

test('each event reaches its callbacks in its own form, until they unsubscribe', () => {
  const { roreruzOZI: page, send } = startCore()
  const heard: unknown[][] = []
  const hear = (...values: unknown[]) => void heard.push(values)
  const stop = page.git.onChanged(hear)
  page.git.onChanged(hear)
  page.config.onPersistFailed(hear)
  page.mcp.onStatus(hear)
  page.onMenu('menu:openRecent', hear)
  page.plugins.onSettingsChanged('lamp', hear)
  stop()
  stop()
  send('git:changed', {})
  send('config:persistFailed', {})
  send('mcp:status')
  send('menu:openRecent', '/work/Blink')
  send('pluginSettings:other:changed', { on: true })
  send('pluginSettings:lamp:changed', { on: true })
  expect(heard).toEqual([[], [{ message: '' }], [{}], ['/work/Blink'], [{ on: true }]])
})

test('only a file on disk can be registered as dropped', async () => {
  const { roreruzOZI: page, asked } = startCore()
  expect(await page.file.registerDropped({ name: '' } as File)).toEqual({ ok: false, error: 'not-a-file' })
  expect(asked).toEqual([])
  await page.file.registerDropped({ name: '/tmp/photo.png' } as File)
  expect(asked).toEqual([['file:registerDropped', { path: '/tmp/photo.png' }]])
})

test('a wrong record is refused with the name of its key', () => {
  const save: RequestChannel = roreruzOZI.project.save
  expect(() => readInput(save, undefined)).toThrow('project:save: path: expected a text')
  expect(() => readInput(save, { path: '/x', content: 5 })).toThrow('project:save: content: expected a text')
  expect(readInput(save, { path: '/x', content: '', more: 1 })).toEqual({ path: '/x', content: '' })
  expect(() => readInput(roreruzOZI.agents.apply, { sessionId: 's', paths: [1] })).toThrow(
    'agents:apply: paths: expected a text',
  )
})

test('what is read anew when it changes is read anew after a lost connection, too', () => {
  const { roreruzOZI: page, send } = startCore()
  const heard: string[] = []
  const stop = page.agents.onChanged(() => heard.push('agents'))
  page.pty.onToolStarted(() => heard.push('tool'))
  send(BACK_IN_REACH)
  stop()
  send(BACK_IN_REACH)
  expect(heard).toEqual(['agents'])
})
