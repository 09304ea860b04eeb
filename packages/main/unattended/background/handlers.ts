/** The page's requests about background agents. Every refusal is an answer. */
import type { MainTextKey } from '@larkspan/core/i18n/mainTexts.ts'
import { attempt } from '@larkspan/core/result.ts'
import type { SomeHandlers } from '../../base/handlerTypes.ts'
import { say } from '../../base/say.ts'
import type { AgentRuntime } from './AgentRuntime.ts'
import { agentRuntimes, archiveRun, isRunning, listAgentRuns, requireRun } from './backgroundRuns.ts'
import { applyPatch, discardPatch, getPatch, openWorktree } from './review.ts'

const starting = () => import('./startRun.ts')

export const backgroundHandlers = {
  'agents:list': listAgentRuns,
  'agents:peek': ({ sessionId }) =>
    attempt(() => ({
      run: requireRun(sessionId),
      attachable: !isRunning(sessionId),
      canAttach: agentRuntimes.has(sessionId),
    })),
  'agents:messages': ({ sessionId }) =>
    attempt(() => ({ messages: live(sessionId, 'background.notLiveUseHistory').displayMessages })),

  'agents:start': (request) => attempt(async () => (await starting()).startRun(request)),
  'agents:send': ({ sessionId, text }) =>
    carryOut(async () => (await starting()).continueRun(sessionId, text)),
  'agents:resolve': ({ sessionId, ...answer }) =>
    carryOut(() => live(sessionId, 'background.ended').resolveDecision(answer)),
  'agents:stop': ({ sessionId }) =>
    carryOut(() => {
      if (!isRunning(sessionId)) throw new Error(say('background.ended'))
      agentRuntimes.get(sessionId)?.end('stopped')
    }),
  'agents:archive': ({ sessionId }) => carryOut(() => archiveRun(sessionId)),

  'agents:getPatch': ({ sessionId }) => attempt(() => getPatch(sessionId)),
  'agents:openWorktree': ({ sessionId }) => attempt(() => openWorktree(sessionId)),
  'agents:apply': ({ sessionId, paths }) => attempt(() => applyPatch(sessionId, paths)),
  'agents:discard': ({ sessionId }) => carryOut(() => discardPatch(sessionId)),
} satisfies SomeHandlers

const carryOut = (work: () => void | Promise<void>) =>
  attempt(async () => {
    await work()
    return {}
  })

function live(sessionId: string, refusal: MainTextKey): AgentRuntime {
  const runtime = agentRuntimes.get(sessionId)
  if (!runtime) throw new Error(say(refusal))
  return runtime
}
