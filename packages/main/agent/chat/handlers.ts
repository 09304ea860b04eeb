/** The chat's turns: starting and stopping one, answering its questions, and taking back what it did to the files. */
import { oneAtATime } from '@larkspan/core/async/oneAtATime.ts'
import type { RunResult } from '@larkspan/core/types/agentRun.ts'
import type { RevertResult } from '@larkspan/core/types/fileChanges.ts'
import { fileChangeTracker } from '@larkspan/engine/changes/FileChangeTracker.ts'
import { getAccountToken } from '../../account/accountSession.ts'
import type { SomeHandlers } from '../../base/handlerTypes.ts'
import { say } from '../../base/say.ts'
import { announceRewritten } from '../../git/announceRewritten.ts'
import { getCurrentProvider } from '../models/currentProvider.ts'
import { hostedModel, ownKeyModel, type TurnModel } from '../models/TurnModel.ts'
import { applyAgentMode } from './applyAgentMode.ts'
import { planDecisions, toolDecisions, userAnswers } from './decisions.ts'
import { followMessages } from './followMessages.ts'
import type { AgentTurnRequest } from './runChatTurn.ts'
import { cancelPendingRun, isUserTurnRunning, withSessionTurn } from './withSessionTurn.ts'

const inTurn = oneAtATime()

export const chatHandlers = {
  'ai:agent': (request) => {
    const provider = getCurrentProvider()
    return provider
      ? startTurn(request, ownKeyModel(provider))
      : { outcome: 'failed', content: say('turn.noProvider') }
  },
  'ai:agentAccountStream': ({ provider, model, ...request }) =>
    getAccountToken()
      ? startTurn(request, hostedModel(provider, model))
      : { outcome: 'failed', content: say('account.signInFirst'), status: 401 },
  'ai:expectTurn': async ({ projectPath }) => (await import('./runChatTurn.ts')).expectChatTurn(projectPath),
  // A compile or a plugin's call that the turn began ends with its signal; one that the user began goes on.
  'ai:cancelAgent': () => void cancelPendingRun(),
  'ai:setAgentMode': applyAgentMode,
  'ai:chooseDevice': async ({ projectPath, ...device }) => {
    if (isUserTurnRunning()) (await import('./runChatTurn.ts')).chooseDevice(projectPath, device)
  },
  'ai:contextUsage': async (request) => (await import('./measureContext.ts')).measureContext(request),

  'ai:toolDecision': ({ id, ...decision }) => void toolDecisions.answer(id, decision),
  'ai:userQuestionDecision': ({ decisionId, answers }) => void userAnswers.answer(decisionId, { answers }),
  'ai:planDecision': ({ decisionId, action, feedback }) => {
    if (action !== 'approve-auto') planDecisions.answer(decisionId, { action, feedback })
    else if (planDecisions.answer(decisionId, { action: 'approve', mode: 'auto' })) applyAgentMode('auto')
  },

  'ai:turnBatches': ({ sessionId }) => fileChangeTracker.getSessionBatches(sessionId),
  'ai:settledRequests': ({ sessionId }) => fileChangeTracker.getSettledRequests(sessionId),
  'ai:undoLastTurn': ({ sessionId, ...step }) =>
    moveFiles(() => fileChangeTracker.undoLastTurn(sessionId || undefined, step)),
  'ai:redoLastTurn': ({ sessionId, ...step }) =>
    moveFiles(() => fileChangeTracker.redoLastTurn(sessionId || undefined, step)),
  'ai:rewindCode': ({ sessionId, targetUserMessageId }) =>
    moveFiles(() => fileChangeTracker.rewindCode(sessionId, targetUserMessageId)),
  'ai:redoRewind': ({ sessionId }) => moveFiles(() => fileChangeTracker.redoRewind(sessionId)),
  'ai:truncateBatches': ({ sessionId, targetUserMessageId }) => ({
    dropped: fileChangeTracker.truncateBatches(sessionId, targetUserMessageId),
  }),
  'ai:followMessages': followMessages,
} satisfies SomeHandlers

/** Engine, tools and prompt are loaded when they are first needed. */
function startTurn(request: AgentTurnRequest, model: TurnModel): Promise<RunResult> {
  return withSessionTurn(request.sessionId, async (signal) =>
    (await import('./runChatTurn.ts')).runChatTurn(request, model, signal),
  )
}

/**
 * The checkpoint of a turn that has just ended is taken first: it would else hold the files as they are afterwards. The
 * editor's tabs and the explorer follow the files. The second click of a double click finds nothing left to do, and
 * without a queue its answer would come first.
 */
function moveFiles(move: () => Promise<RevertResult>): Promise<RevertResult> {
  return inTurn(async () => {
    const { filesMayChange, untilCheckpointTaken } = await import('../../git/checkpoints/onAgentTurnEnd.ts')
    await untilCheckpointTaken()
    filesMayChange()
    const result = await move()
    await announceRewritten(result.reverted.map(({ path }) => path))
    return result
  })
}
