/**
 * What a folder brings along and would start, in a build or through git. The user is asked once for each folder, and again
 * only when it names something else.
 */
import { randomUUID } from 'node:crypto'
import { join } from 'node:path'
import { fieldsOf, listOf } from '@larkspan/core/json/jsonFields.ts'
import type { ProgramQuestion } from '@larkspan/core/types/consent.ts'
import { jsonOf } from '@larkspan/system/lookAround.ts'
import { realLocation } from '@larkspan/system/pathGuard.ts'
import { writeStoredFile } from '@larkspan/system/writeStoredFile.ts'
import { desktop, hasDesktop } from '../../base/desktop.ts'
import { sendToPage } from '../../base/events.ts'
import { getUserDataPath } from '../../base/folders.ts'
import { noteInInbox } from '../../base/inboxNotes.ts'
import { say } from '../../base/say.ts'

export type Brought = Pick<ProgramQuestion, 'by' | 'folder' | 'programs'>

const storeFile = () => join(getUserDataPath(), 'allowed-programs.json')
const waiting = new Map<
  string,
  { question: string; answer: Promise<boolean>; settle(isAllowed: boolean): void }
>()

/** What the user has not yet allowed for that folder. */
export function notYetAllowed({ folder, programs }: Brought): string[] {
  const allowed = listOf(fieldsOf(jsonOf(storeFile()))[realLocation(folder)])
  return programs.filter((program) => !allowed.includes(program))
}

/** Asks where needed. Without a page, after a Stop and when the page goes, the answer is no, and nothing is remembered. */
export async function mayStart(brought: Brought, signal?: AbortSignal): Promise<boolean> {
  const programs = notYetAllowed(brought)
  if (programs.length === 0) return true
  if (!hasDesktop() || !desktop().page.isConnected()) return false
  const isAllowed = await ask({ ...brought, programs }, signal)
  if (isAllowed) allow(brought.folder, programs)
  return isAllowed
}

/** What the inbox has been told in this run of the program. */
const told = new Set<string>()

/** For what runs while nobody watches: it is refused, and the inbox says how to allow it. */
export function mayStartUnattended(brought: Brought): boolean {
  const programs = notYetAllowed(brought)
  if (programs.length === 0) return true
  const { by, folder } = brought
  const question = JSON.stringify({ ...brought, programs })
  if (!told.has(question))
    noteInInbox({
      title: say('consent.refusedTitle', { folder }),
      body: say(`consent.refused.${by}`, { programs: programs.join('\n') }),
    })
  told.add(question)
  return false
}

/** The page's answer to a question; one that is out of date changes nothing. */
export function answerQuestion(id: string, isAllowed: boolean): void {
  waiting.get(id)?.settle(isAllowed)
}

/** Two who ask the same at once get one answer. */
function ask(about: Brought, signal?: AbortSignal): Promise<boolean> {
  const question = JSON.stringify(about)
  const asked = [...waiting.values()].find((other) => other.question === question)
  if (asked) return asked.answer
  const id = randomUUID()
  const { promise: answer, resolve } = Promise.withResolvers<boolean>()
  const giveUp = () => settle(false)
  const stopListening = desktop().page.onDisconnect(giveUp)
  signal?.addEventListener('abort', giveUp)
  function settle(isAllowed: boolean) {
    if (!waiting.delete(id)) return
    stopListening()
    signal?.removeEventListener('abort', giveUp)
    sendToPage('workspace:programsSettled', { id })
    resolve(isAllowed)
  }
  waiting.set(id, { question, answer, settle })
  sendToPage('workspace:programsNamed', { id, ...about })
  if (signal?.aborted) giveUp()
  return answer
}

function allow(folder: string, programs: string[]): void {
  const stored = fieldsOf(jsonOf(storeFile()))
  const key = realLocation(folder)
  const all = { ...stored, [key]: [...listOf(stored[key]), ...programs] }
  writeStoredFile(storeFile(), JSON.stringify(all, null, 2))
}
