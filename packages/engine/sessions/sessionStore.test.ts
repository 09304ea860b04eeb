import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { ChatSessionRecord, SessionRevisionOp } from '@larkspan/core/types/conversation.ts'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { afterEach, expect, test } from 'vitest'
import {
  closeSessionStore,
  deleteSessionStore,
  initSessionStore,
  loadSession,
  loadSessionMeta,
  renameSession,
  reviseSession,
  saveSession,
  sessionStoreReady,
} from './sessionStore.ts'

afterEach(closeSessionStore)

const said = (letters: string) => [...letters].map((content) => ({ role: 'user' as const, content }))
const chat = (id: string): ChatSessionRecord => ({
  ...{ id, title: 'Blink', projectPath: '/p', projectType: null, plan: null, timestamp: 7 },
  messages: said('abcde'),
})
const lettersOf = (id: string) =>
  loadSession(id)
    ?.messages.map(({ content }) => content)
    .join('')

test('a chat comes back after a restart as it was last saved, with every field of its messages', () => {
  const folder = tempFolder()
  initSessionStore(folder)
  saveSession(chat('a'))
  const messages = [{ role: 'assistant', content: '好', usage: { totalTokens: 3 } }]
  const saved = { ...chat('a'), mode: 'auto' as const, modelId: 'm', messages }
  saveSession(saved)
  closeSessionStore()
  initSessionStore(folder)
  expect(loadSession('a')).toEqual(saved)
})

test('the list has the renamed chats, but neither deleted ones nor those of scheduled runs', () => {
  initSessionStore(tempFolder())
  for (const id of ['SCHED_x', 'sched_1_2', 'gone']) saveSession(chat(id))
  deleteSessionStore('gone')
  const renames = [
    renameSession('SCHED_x', ' New '),
    renameSession('SCHED_x', ' '),
    renameSession('gone', 'x'),
  ]
  expect(renames).toEqual([true, false, false])
  expect(loadSessionMeta()).toMatchObject([{ id: 'SCHED_x', title: 'New', messageCount: 5, timestamp: 7 }])
  expect(lettersOf('sched_1_2')).toBe('abcde')
})

test.each<[string, SessionRevisionOp[]]>([
  ['abXYcde', [{ type: 'insert', atSeq: 1, messages: said('XY') }]],
  ['Xabcde', [{ type: 'insert', atSeq: -1, messages: said('X') }]],
  ['bcde', [{ type: 'delete_range', fromSeq: 0 }]],
  ['XY', [{ type: 'replace_all', messages: said('XY') }]],
  [
    'aXe',
    [
      { type: 'delete_range', fromSeq: 1, toSeq: 2 },
      { type: 'update', seq: 3, message: said('X')[0]! },
    ],
  ],
])('a revision gives %s, numbered without a gap', (letters, ops) => {
  initSessionStore(tempFolder())
  saveSession(chat('a'))
  reviseSession('a', ops)
  expect(lettersOf('a')).toBe(letters)
  reviseSession('a', [{ type: 'delete_range', fromSeq: letters.length - 1 }])
  expect(lettersOf('a')).toBe(letters.slice(0, -1))
})

test('a save that fails halfway leaves the earlier one whole, and can be repeated', () => {
  initSessionStore(tempFolder())
  saveSession(chat('a'))
  const messages = said('X')
  expect(() => saveSession({ ...chat('a'), messages: [...messages, { unwritable: 1n }] })).toThrow()
  expect(lettersOf('a')).toBe('abcde')
  saveSession({ ...chat('a'), messages })
  expect(lettersOf('a')).toBe('X')
})

test.each([
  ['revised', () => reviseSession('a', [{ type: 'update', seq: 0, message: said('X')[0]! }])],
  ['deleted', () => deleteSessionStore('a')],
  [
    'left behind in another store',
    () => {
      closeSessionStore()
      initSessionStore(tempFolder())
    },
  ],
])('the same messages are written again when the chat was %s since they were saved', (_, change) => {
  initSessionStore(tempFolder())
  const saved = chat('a')
  saveSession(saved)
  change()
  saveSession(saved)
  expect(lettersOf('a')).toBe('abcde')
})

test('a list of messages that has grown since it was saved is saved whole', () => {
  initSessionStore(tempFolder())
  const growing = chat('a')
  saveSession(growing)
  growing.messages.push(...said('f'))
  saveSession(growing)
  expect(lettersOf('a')).toBe('abcdef')
})

test('a damaged database is left as it is, and the store stays off', () => {
  const folder = tempFolder({ 'session-index.db': 'no database'.repeat(99) })
  initSessionStore(folder)
  saveSession(chat('a'))
  expect([sessionStoreReady(), loadSession('a'), loadSessionMeta()]).toEqual([false, undefined, []])
  expect(readFileSync(join(folder, 'session-index.db'), 'utf8')).toBe('no database'.repeat(99))
})
