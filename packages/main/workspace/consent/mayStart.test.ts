import type { Shell } from '@larkspan/shell/types.ts'
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { expect, test, vi } from 'vitest'
import { setDesktop } from '../../base/desktop.ts'
import { closeInbox, openInbox } from '../../base/inboxNotes.ts'
import { answerQuestion, mayStart, mayStartUnattended } from './mayStart.ts'

test('a folder is asked about once, and again only when it names something else', async () => {
  const home = tempFolder()
  vi.stubEnv('APPDATA', home)
  const asked: string[][] = []
  let word = false
  const send = (channel: string, { id, programs }: { id: string; programs: string[] }) => {
    if (channel !== 'workspace:programsNamed') return
    asked.push(programs)
    answerQuestion(id, word)
  }
  setDesktop({ page: { send, isConnected: () => true, onDisconnect: () => () => {} } } as unknown as Shell)
  const notes: string[] = []
  openInbox(({ body }) => notes.push(body))

  const git = (...programs: string[]) => ({ by: 'git' as const, folder: home, programs })
  expect(await mayStart(git())).toBe(true)
  expect(await mayStart(git('hook'))).toBe(false)
  expect([mayStartUnattended(git('hook')), mayStartUnattended(git('hook'))]).toEqual([false, false])
  expect(notes).toEqual([expect.stringContaining('\nhook\n')])
  word = true
  expect(await mayStart(git('hook'))).toBe(true)
  expect(await mayStart(git('hook'))).toBe(true)
  expect(mayStartUnattended(git('hook'))).toBe(true)
  expect(await mayStart(git('hook', 'filter'))).toBe(true)
  expect(asked).toEqual([['hook'], ['hook'], ['filter']])
  closeInbox()
})
