/** What starts, and in which order, once the settings are loaded and the window is on its way. */
import { setHooksConfigSource } from '@larkspan/engine/hooks/toolHooks.ts'
import { cleanupToolOutputs } from '@larkspan/engine/results/toolOutput.ts'
import { startPortPoll } from '../arduino/boards/portPoll.ts'
import { endLeftoverBackends, startAllEnabled } from '../backends/backendManager.ts'
import { answerRequest } from '../bridge/answerRequest.ts'
import { desktop } from '../desktop.ts'
import { getExtra } from '../settings/store.ts'
import { runSteps, type Step } from './runSteps.ts'

const STEP_LIMIT_MS = 30_000

/** The page's requests wait for 'page requests': above it stands only what is quick and what answers need. */
const startupSteps: Step[] = [
  ['leftover backends', () => void endLeftoverBackends()],
  ['tool hooks', () => setHooksConfigSource(getExtra)],
  ['page requests', () => desktop().page.onRequest(answerRequest)],
  ['backends', startAllEnabled],
  ['port poll', startPortPoll],
  ['old tool outputs', () => cleanupToolOutputs()],
]

export const initialize = (): Promise<void> =>
  runSteps(startupSteps, STEP_LIMIT_MS, (name, reason) => console.warn(`[Startup] ${name} 失败:`, reason))
