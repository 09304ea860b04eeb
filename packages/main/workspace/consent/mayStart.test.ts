/*
 * Leads one folder through mayStart and mayStartUnattended with a scripted user who first refuses
 * and then agrees. The order of the calls matters, since each builds on what earlier ones stored
 * or noted.
 */
import { tempFolder } from '@larkspan/system/testing/tempFolder.ts'
import { expect, test, vi } from 'vitest'
import { closeInbox, openInbox } from '../../base/inboxNotes.ts'
import { mayStart, mayStartUnattended } from './mayStart.ts'
import { answerConsent } from './testing/answerConsent.ts'

test('a folder is asked about once, and again only when it names something else', async () => {
  const home = tempFolder()
  vi.stubEnv('APPDATA', home)
  let word = false
  const asked = answerConsent(() => word)
  const notes: string[] = []
  openInbox(({ body }) => notes.push(body))

  const git = (...programs: string[]) => ({ by: 'git' as const, folder: home, programs })
  expect(await mayStart(git())).toBe(true)
  expect(await mayStart(git('hook'))).toBe(false)
  expect([mayStartUnattended(git('hook')), mayStartUnattended(git('hook'))]).toEqual([false, false])
  // Two unattended refusals of the same programs leave a single note.
  expect(notes).toEqual([expect.stringContaining('\nhook\n')])
  word = true
  expect(await mayStart(git('hook'))).toBe(true)
  expect(await mayStart(git('hook'))).toBe(true)
  expect(mayStartUnattended(git('hook'))).toBe(true)
  expect(await mayStart(git('hook', 'filter'))).toBe(true)
  // The third question names only 'filter', because 'hook' was allowed by then.
  expect(asked).toEqual([['hook'], ['hook'], ['filter']])
  closeInbox()
})
