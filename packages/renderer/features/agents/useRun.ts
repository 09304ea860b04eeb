/** One background run as a view follows it, and the requests that the view makes about it. */
import type { AgentDecision, AgentPeek } from '@larkspan/core/channels/agents.ts'
import { errorText, type Result } from '@larkspan/core/result.ts'
import { useEffect, useState } from 'react'
import { bridge } from '../../base/bridge.ts'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { showToast } from '../../base/kit/showToast.ts'
import { forgetCard } from '../chat/cards/cardAnswers.ts'

export type Act = (work: () => Promise<unknown>) => Promise<void>

/** `isGone` says that the core process knows it no longer; what was shown last stays. */
export function useRun(sessionId: string) {
  const [peek, setPeek] = useState<Partial<AgentPeek> & { isGone?: true }>({})
  const [isBusy, setBusy] = useState(false)

  useEffect(() => {
    let latest = 0
    async function load() {
      const mine = ++latest
      const answer = await bridge.agents.peek(sessionId).catch(ignoreFailure)
      if (mine === latest) setPeek((shown) => (answer?.ok ? answer : { ...shown, isGone: true }))
    }
    void load()
    return bridge.agents.onChanged(load)
  }, [sessionId])

  /** The view is busy meanwhile, and a failure ends in a toast. */
  const act: Act = async (work) => {
    setBusy(true)
    await work().catch((error) => showToast(errorText(error)))
    setBusy(false)
  }

  return {
    ...peek,
    isBusy,
    act,
    stop: () => act(() => granted(bridge.agents.stop(sessionId))),
    decide: (answer: Omit<AgentDecision, 'sessionId'>) =>
      act(async () => {
        const decisionId = peek.run?.pending?.decisionId
        await granted(bridge.agents.resolve({ sessionId, decisionId, ...answer }))
        if (decisionId) forgetCard(decisionId)
      }),
  }
}

export type RunView = ReturnType<typeof useRun>

/** Throws a refusal. */
export async function granted<Answer extends object>(request: Promise<Result<Answer>>): Promise<Answer> {
  const answer = await request
  if (!answer.ok) throw new Error(answer.error)
  return answer
}
