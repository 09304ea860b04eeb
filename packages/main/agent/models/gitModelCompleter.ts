/** Answers git's questions, for a commit message or a merge: with the hosted model that is named, else the user's own. */
import { errorText } from '@larkspan/core/result.ts'
import { getAccountToken } from '../../account/accountSession.ts'
import { say } from '../../base/say.ts'
import type { GitCompleter } from '../../git/gitCompleter.ts'
import { askBriefly } from './askBriefly.ts'
import { getCurrentProvider } from './currentProvider.ts'
import { hostedModel, type TurnModel } from './TurnModel.ts'

export const gitModelCompleter: GitCompleter = (system, user, modelRef) =>
  modelRef?.provider && modelRef.model
    ? askHosted(hostedModel(modelRef.provider, modelRef.model), system, user)
    : askOwn(system, user)

async function askOwn(system: string, user: string): ReturnType<GitCompleter> {
  const provider = getCurrentProvider()
  if (!provider) return { ok: false, error: say('turn.noModel') }
  try {
    return { ok: true, text: (await provider.complete(user, system)).trim() }
  } catch (error) {
    return { ok: false, error: say('turn.modelFailed', { reason: errorText(error) }) }
  }
}

async function askHosted(model: TurnModel, system: string, user: string): ReturnType<GitCompleter> {
  if (!getAccountToken()) return { ok: false, error: say('turn.needsAccount') }
  let credits = 0
  try {
    const text = await askBriefly(model, {
      messages: [
        { role: 'system', content: system },
        { role: 'user', content: user },
      ],
      onCredits: ({ used }) => {
        credits += used
      },
    })
    return { ok: true, text, ...(credits > 0 && { credits }) }
  } catch (error) {
    return { ok: false, error: say('turn.accountFailed', { reason: errorText(error) }) }
  }
}
