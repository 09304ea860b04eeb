import { expect, onTestFinished, test, vi } from 'vitest'
import { confirmStore } from '../../base/kit/askToConfirm.ts'
import { diskError, fakeCore } from '../../base/testing/fakeBridge.ts'
import { editorStore, findTab } from '../editor/editorStore.ts'
import { saveForClosing } from '../editor/saveForClosing.ts'
import { EditorDocument } from './EditorDocument.ts'

vi.mock('../../base/bridge.ts', () => import('../../base/testing/fakeBridge.ts'))

const PROJECT = { name: 'p', path: '/p', mainFile: '', projectType: 'arduino', files: [] }

const fileWith = (left: number) =>
  `${JSON.stringify({ author: 'me', parts: [{ id: 'a', type: 'x', left, top: 0 }], connections: [] }, null, 4)}\n`.replaceAll(
    '\n',
    '\r\n',
  )

async function openEditor({ text }: { text?: string } = { text: fileWith(0) }) {
  vi.useFakeTimers()
  const disk = { text, isFull: false, writes: 0 }
  fakeCore.answer('project:readFile', () => disk.text ?? Promise.reject(diskError('ENOENT')))
  fakeCore.answer('project:writeFile', ({ content }) => {
    disk.writes++
    if (disk.isFull) throw diskError('ENOSPC')
    disk.text = content
  })
  fakeCore.answer('project:save', ({ content }) => void (disk.text = content))
  editorStore.setState({ ...editorStore.getInitialState(), project: PROJECT })
  const file = new EditorDocument('/p')
  const leave = file.open()
  onTestFinished(async () => {
    leave()
    await vi.runAllTimersAsync()
    vi.useRealTimers()
  })
  const settle = () => vi.runAllTimersAsync()
  await settle()
  async function writeOutside(text: string) {
    disk.text = text
    fakeCore.send('ai:fileChanged', { path: '/p/diagram.json', content: text })
    await vi.advanceTimersByTimeAsync(0)
  }
  const move = (left: number) => file.commitEdit({ type: 'move', id: 'a', left, top: 0 })
  return { file, disk, move, settle, writeOutside, leave, state: file.store.getState }
}

test('edits, undo and a last edit before leaving are saved in the form that the file had', async () => {
  const { file, disk, move, settle, leave } = await openEditor()
  for (const left of [1, 2]) {
    move(left)
    await settle()
    expect(disk.text).toBe(fileWith(left))
  }
  file.undoEdit()
  await settle()
  expect(disk.text).toBe(fileWith(1))
  move(3)
  leave()
  await settle()
  expect(disk.text).toBe(fileWith(3))
})

test('a change on disk is taken while nothing is unsaved, and else waits for the user', async () => {
  const { file, disk, move, settle, writeOutside, state } = await openEditor()
  await writeOutside(fileWith(7))
  expect(state()).toMatchObject({ loads: 2, hasConflict: false })
  move(1)
  await writeOutside(fileWith(8))
  await settle()
  expect([await file.requestClose(), disk.text]).toEqual([false, fileWith(8)])
  await file.reloadDiagram()
  expect(state()).toMatchObject({ doc: { parts: [{ left: 8 }] }, undoStack: [], hasConflict: false })
})

test.each([
  ['changed', fileWith(9)],
  ['deleted', undefined],
  ['emptied', ''],
])('a file that was %s unnoticed is written only by Overwrite', async (_, text) => {
  const { file, disk, move, settle } = await openEditor()
  move(1)
  disk.text = text
  await settle()
  expect([await file.requestClose(), disk.writes]).toEqual([false, 0])
  await file.overwriteDiagram()
  expect([await file.requestClose(), disk.text]).toEqual([true, fileWith(1)])
})

test('a save that fails is tried three times more, and keeps the editor open', async () => {
  const { file, disk, move, settle, state } = await openEditor()
  disk.isFull = true
  move(1)
  await settle()
  expect([disk.writes, await file.requestClose(), state().error]).toEqual([
    4,
    false,
    expect.stringContaining('ENOSPC'),
  ])
  disk.isFull = false
  expect([await file.requestClose(), state().error]).toEqual([true, ''])
})

test.each([
  ['a conflict', 4, { text: fileWith(9) }],
  ['a full disk', 5, { isFull: true }],
])('with %s, closing the window is refused, and then asks', async (_, left, trouble) => {
  const { disk, move, settle, leave } = await openEditor()
  move(left)
  Object.assign(disk, trouble)
  expect(await saveForClosing()).toBe(false)
  const closing = saveForClosing()
  await settle()
  expect(confirmStore.getState().open?.question).toContain('diagram.json')
  confirmStore.getState().open?.answer(true)
  leave()
  await settle()
  expect([await closing, findTab('/p/diagram.json')]).toEqual([true, undefined])
})

test('an editor that is taken away during a conflict leaves its edit in a tab, which asks for a choice', async () => {
  const { disk, move, settle, writeOutside, leave } = await openEditor()
  move(1)
  await writeOutside(fileWith(8))
  leave()
  await settle()
  expect(disk.text).toBe(fileWith(8))
  expect(findTab('/p/diagram.json')).toMatchObject({ content: fileWith(1), dirty: true })
  expect(editorStore.getState().staleFiles).toEqual({ '/p/diagram.json': fileWith(8) })
})

test.each([
  ['without a file', undefined],
  ['with a blank one', ' \n'],
])('%s it begins with a bare board, and writes at the first change', async (_, text) => {
  const { file, disk, settle, state } = await openEditor({ text })
  await settle()
  expect([await file.requestClose(), disk.writes, state().isOnDisk]).toEqual([true, 0, false])
  file.commitEdit({ type: 'move', id: 'uno', left: 5, top: 0 })
  await settle()
  expect(JSON.parse(disk.text!)).toMatchObject({ parts: [{ type: 'wokwi-arduino-uno', left: 5 }] })
  expect(state().isOnDisk).toBe(true)
})

test('opened again, it shows what its tab still held', async () => {
  const { state, settle } = await openEditor()
  const { openFile, updateFileContent } = editorStore.getState()
  openFile('/p/diagram.json', fileWith(0))
  updateFileContent('/p/diagram.json', fileWith(5))
  const again = new EditorDocument('/p')
  onTestFinished(again.open())
  await settle()
  expect([again.store.getState().doc, state().doc]).toMatchObject([
    { parts: [{ left: 5 }] },
    { parts: [{ left: 5 }] },
  ])
})
