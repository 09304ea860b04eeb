/** The questions whether what a folder brings along may start, oldest first. */
import { joinStops } from '@larkspan/core/async/joinStops.ts'
import type { ProgramQuestion } from '@larkspan/core/types/consent.ts'
import { bridge, onDisconnect } from '../../base/bridge.ts'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { makeStore } from '../../base/kit/makeStore.ts'

export const consentStore = makeStore<{ questions: ProgramQuestion[] }>(() => ({ questions: [] }))

export function followConsent(): () => void {
  return joinStops(
    // The core then takes them for refused.
    onDisconnect(() => consentStore.setState({ questions: [] })),
    bridge.workspace.onProgramsNamed((question) =>
      consentStore.setState(({ questions }) => ({ questions: [...questions, question] })),
    ),
    bridge.workspace.onProgramsSettled(({ id }) =>
      consentStore.setState(({ questions }) => ({ questions: questions.filter((other) => other.id !== id) })),
    ),
  )
}

/** The core then says that the question is settled. */
export function answerConsent(id: string, isAllowed: boolean): void {
  bridge.workspace.answerPrograms(id, isAllowed).catch(ignoreFailure)
}
