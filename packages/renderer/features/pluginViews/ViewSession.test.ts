/*
 * Drives ViewSession without a frame, and checks viewAddress at the end. A test passes to
 * receive() what a page would post, and collects in an array what the session posts back. On the
 * other side stands fakeCore: answer() prepares a reply, send() plays an event, and `requests`
 * shows what reached the core. Promises that the test resolves itself hold replies back, so that
 * it decides what happens between a call and its answer. The editor and device stores are the real
 * ones.
 */
import { ARDUINO_PLUGIN_ID } from '@larkspan/core/types/plugin.ts'
import type { ProjectInfo } from '@larkspan/core/types/project.ts'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { toastStore } from '../../base/kit/showToast.ts'
import { fakeCore } from '../../base/testing/fakeBridge.ts'
import { deviceSelectionStore } from '../device/deviceSelectionStore.ts'
import { editorStore } from '../editor/editorStore.ts'
import type { HostMessage } from './messages.ts'
import { ViewSession } from './ViewSession.ts'
import { viewAddress } from './viewAddress.ts'

// Vitest moves this call above the imports, so the modules imported above get the fake bridge,
// too.
vi.mock('../../base/bridge.ts', () => import('../../base/testing/fakeBridge.ts'))
beforeEach(() => fakeCore.reset())

/**
 * Gives a session of the plugin "mine" whose user has never clicked, with all that it posts. What
 * watch() returns is run when the test ends, so that its listeners do not hear the events of the
 * next one.
 */
function openView(events: string[] = []) {
  const posted: HostMessage[] = []
  const session = new ViewSession(
    { pluginId: 'mine', viewId: 'plugin:mine:main' },
    (message) => posted.push(message),
    async () => false,
  )
  onTestFinished(session.watch(events))
  return { session, posted }
}

/**
 * The refused rows are near misses. 'mine-too.flash' begins with the plugin's id but not with
 * "mine.", and a fitting pluginId does not make up for the id 'other'. 'constructor' is a name
 * that plain objects inherit, so a careless lookup in a table of methods would find it.
 */
const calls: [method: string, args: object, isAllowed: boolean][] = [
  ['capability:run', { cap: 'compile' }, true],
  ['command:invoke', { commandId: 'mine.flash' }, true],
  ['command:invoke', { commandId: 'mine-too.flash' }, false],
  ['plugins:setSettings', { id: 'mine', patch: {} }, true],
  ['plugins:setSettings', { id: 'other', pluginId: 'mine', patch: {} }, false],
  ['devicePanel:listItems', {}, false],
  ['library:list', {}, false],
  ['constructor', {}, false],
  // Nobody has clicked.
  ['app:openExternal', { url: 'https://evil.test/?key' }, false],
]
test.each(calls)('%s with %j reaches the core: %s', (method, args, isAllowed) => {
  fakeCore.answer(method, () => ({ ok: true }))
  openView().session.receive({ type: 'host.invoke', id: '1', method, args })
  // Counted without waiting, so an allowed call must go out within receive() itself.
  expect(fakeCore.requests).toHaveLength(isAllowed ? 1 : 0)
})

test('a view that asks without end is answered in order, and leaves the core time for others', async () => {
  const first = Promise.withResolvers<void>()
  // All calls share this one promise, so none is finished before the test says so.
  fakeCore.answer('toolchain:resolve', () => first.promise)
  const { session, posted } = openView()
  const ids = Array.from({ length: 1000 }, (_, index) => String(index))
  for (const id of ids) session.receive({ type: 'host.invoke', id, method: 'toolchain:resolve' })
  // Of the 1000 calls, 100 are under way at once and 900 wait in the session.
  expect(fakeCore.requests).toHaveLength(100)
  first.resolve()
  // Comparing the whole list checks that no call is lost or answered twice, and that the order
  // holds.
  await expect.poll(() => posted.map((message) => 'id' in message && message.id)).toEqual(ids)
})

test('a failure of the core comes back under the id of its call', async () => {
  fakeCore.answer('plugins:getSettings', () => Promise.reject(new Error('no disk')))
  const { session, posted } = openView()
  session.receive({ type: 'host.invoke', id: 'a', method: 'plugins:getSettings', args: { id: 'mine' } })
  await expect
    .poll(() => posted)
    .toEqual([{ type: 'host.invoke.result', id: 'a', ok: false, error: 'no disk' }])
})

test('an install that fails, or has to ask, once its view was left is told in a toast, with the installer’s reason', async () => {
  // Holds back all three replies until the view has been left.
  const left = Promise.withResolvers<void>()
  fakeCore.answer('core:installWithProgress', async ({ id }) => {
    await left.promise
    // The toast must name this line, which says more than the "exit 1" that is thrown after it.
    fakeCore.send('core:installProgress', { id, type: 'stderr', line: 'no network' })
    throw new Error('exit 1')
  })
  // This call does not reject: the failure is told only by the event with the stage 'error'.
  fakeCore.answer('lib:install', async ({ name }) => {
    await left.promise
    fakeCore.send('lib:onInstallProgress', { name, stage: 'error', percent: 0, error: 'no disk' })
  })
  fakeCore.answer('lib:findLosses', async () => {
    await left.promise
    // A file of the user's would be lost, so the installation needs a decision, and the view that
    // could ask is gone.
    return { work: ['Display'], foreign: [] }
  })
  const session = new ViewSession(
    { pluginId: ARDUINO_PLUGIN_ID, viewId: 'x' },
    () => {},
    async () => false,
  )
  const leave = session.watch([])
  const invoke = (method: string, args: object) =>
    session.receive({ type: 'host.invoke', id: method, method, args })
  invoke('core:installWithProgress', { id: 'a:avr' })
  invoke('library:install', { name: 'Servo' })
  invoke('library:install', { name: 'Display', asksFirst: true })
  // Leaving comes before the replies. In the other order the calls could end while the view is
  // still watched.
  leave()
  left.resolve()
  // The three calls may end in any order, so the texts are sorted, which puts capitals before
  // small letters.
  await expect
    .poll(() =>
      toastStore
        .getState()
        .toasts.map(({ text }) => text)
        .sort(),
    )
    .toEqual([
      'Display was not installed: that would delete files of yours. Install it again in Libraries to decide.',
      'Servo could not be installed: no disk',
      'a:avr could not be installed: no network',
    ])
})

test('a library is not installed when the user cancels while its losses are looked for', async () => {
  const losses = Promise.withResolvers<object>()
  // Keeps the search for losses open, so that the cancelling falls in the middle of it.
  fakeCore.answer('lib:findLosses', () => losses.promise)
  fakeCore.answer('lib:cancelInstall', () => {})
  const posted: HostMessage[] = []
  const session = new ViewSession(
    { pluginId: ARDUINO_PLUGIN_ID, viewId: 'x' },
    (message) => posted.push(message),
    async () => false,
  )
  const invoke = (method: string) =>
    session.receive({ type: 'host.invoke', id: method, method, args: { name: 'Servo', asksFirst: true } })
  invoke('library:install')
  invoke('library:cancelInstall')
  // Nothing would be lost, so only the cancelling can keep the installation from starting.
  losses.resolve({ work: [], foreign: [] })
  // The call has to be answered first: before that, a missing 'lib:install' would prove nothing. A
  // cancelled call is answered with ok, not as a failure.
  await expect.poll(() => posted).toContainEqual(expect.objectContaining({ id: 'library:install', ok: true }))
  expect(fakeCore.requests.map(({ channel }) => channel)).not.toContain('lib:install')
})

test('a view that opens hears of the libraries that still wait to be installed', async () => {
  const turn = Promise.withResolvers<void>()
  // The installation stays unfinished until the test resolves this.
  fakeCore.answer('lib:install', () => turn.promise)
  const posted: HostMessage[] = []
  const session = new ViewSession(
    { pluginId: ARDUINO_PLUGIN_ID, viewId: 'x' },
    (message) => posted.push(message),
    async () => false,
  )
  session.receive({ type: 'host.invoke', id: '1', method: 'library:install', args: { name: 'Servo' } })
  await expect.poll(() => fakeCore.requests).toHaveLength(1)
  // "ready" is what a page says once it listens, and the session replies with the state that it
  // missed.
  session.receive({ type: 'ready' })
  const waiting = { key: 'lib:installProgress', value: { name: 'Servo', stage: 'installing' } }
  expect(posted).toContainEqual(
    expect.objectContaining({ ...waiting, value: expect.objectContaining(waiting.value) }),
  )

  turn.resolve()
  await expect.poll(() => posted).toContainEqual(expect.objectContaining({ type: 'host.invoke.result' }))
  // Emptied in place, because the session's callback pushes into this very array.
  posted.length = 0
  // With the installation over, a second "ready" must bring no progress any more.
  session.receive({ type: 'ready' })
  expect(posted).not.toContainEqual(expect.objectContaining({ key: waiting.key }))
})

test('a view hears of another project, and not of a new list of the same one', () => {
  const { posted } = openView(['project:changed'])
  const open = (project: ProjectInfo | null) => editorStore.setState({ project })
  const lamp = { name: 'Lamp', path: '/work/Lamp', mainFile: 'Lamp.ino', files: [], projectType: 'arduino' }
  // The copy has the same path as the first and causes no message, so three changes give two. No
  // project is told as an empty path.
  for (const project of [lamp, { ...lamp }, null]) open(project)
  expect(posted).toEqual(
    ['/work/Lamp', ''].map((projectPath) => ({
      type: 'state.push',
      key: 'project:changed',
      value: { projectPath },
    })),
  )
})

test('a view hears only its own plugin’s events', () => {
  // Subscribing is not enough: each of the first two events sent below has its key in this list,
  // and is still held back.
  const { posted } = openView([
    'core:installProgress',
    'toolchain:installProgress',
    'pluginSettings:other:changed',
  ])
  fakeCore.send('core:installProgress', { id: 'arduino:avr', line: 'Done' })
  fakeCore.send('pluginSettings:other:changed', { token: 'secret' })
  fakeCore.send('toolchain:installProgress', { pluginId: 'other', phase: 'download' })
  fakeCore.send('toolchain:installProgress', { pluginId: 'mine', phase: 'download' })
  expect(posted).toEqual([
    { type: 'state.push', key: 'toolchain:installProgress', value: { pluginId: 'mine', phase: 'download' } },
  ])
})

test('the device context comes once asked for, and only while the selection is this plugin’s', () => {
  const { session, posted } = openView()
  const { setPlugin, select } = deviceSelectionStore.getState()
  setPlugin('other')
  select('board', 'arduino:avr:uno')
  session.receive({ type: 'state.subscribe' })
  expect(posted).toEqual([])
  // The selection has not changed, only its owner, and that alone must send the context.
  setPlugin('mine')
  expect(posted).toMatchObject([
    { key: 'deviceContext', value: { pluginId: 'mine', fullFQBN: 'arduino:avr:uno' } },
  ])
})

// The theme goes into the query, before the first "#", and all that follows that sign stays as it
// is. An existing query is continued with "&", a leading slash is not doubled, and without an
// entry the page is ui/index.html.
test.each([
  ['/ui/a.html#top#2', 'pelorand-plugin://mine/ui/a.html?theme=dark#top#2'],
  ['ui/a.html?tab=1', 'pelorand-plugin://mine/ui/a.html?tab=1&theme=dark'],
  [undefined, 'pelorand-plugin://mine/ui/index.html?theme=dark'],
])('the address of the entry %s', (entry, address) =>
  expect(viewAddress('mine', entry, 'dark')).toBe(address),
)
