/** For tests: a user who answers every question about what a folder brings along. */
import type { ProgramQuestion } from '@larkspan/core/types/consent.ts'
import type { Shell } from '@larkspan/shell/types.ts'
import { setDesktop } from '../../../base/desktop.ts'
import { answerQuestion } from '../mayStart.ts'

/** Answers the list that fills with what each question has named. */
export function answerConsent(word: () => boolean): string[][] {
  const asked: string[][] = []
  const send = (channel: string, question: ProgramQuestion) => {
    if (channel !== 'workspace:programsNamed') return
    asked.push(question.programs)
    answerQuestion(question.id, word())
  }
  setDesktop({ page: { send, isConnected: () => true, onDisconnect: () => () => {} } } as unknown as Shell)
  return asked
}
