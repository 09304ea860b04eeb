/** The AI's repair of a failed compile: asked for by its button, or started by itself once for each failure. */

import { joinStops } from '@larkspan/core/async/joinStops.ts'
import { errorText } from '@larkspan/core/result.ts'
import { ofCategory } from '@larkspan/core/sketch/errorParser.ts'
import type { AiFixResult, CompileResult } from '@larkspan/core/types/build.ts'
import { bridge } from '../../base/bridge.ts'
import { t } from '../../base/i18n/text.ts'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { makeStore } from '../../base/kit/makeStore.ts'
import { preferences } from '../../base/state/preferences.ts'
import { turnStore } from '../chat/turn/turnStore.ts'
import { deviceSelectionStore } from '../device/deviceSelectionStore.ts'
import { editorStore, whyNotSaved } from '../editor/editorStore.ts'
import { resolveCommitModel } from '../modelAccess/resolveCommitModel.ts'
import { isAvrGcc, toolchainStore } from '../toolchain/toolchainStore.ts'
import { compileStore, newBuildId } from './compileStore.ts'

interface FixNotice {
  tone: 'neutral' | 'success' | 'warning'
  text: string
}

interface AiFixState {
  /** The running repair, which is a build to the core. */
  fixing: string | null
  fixNotice: FixNotice | null
}

const AT_REST: AiFixState = { fixing: null, fixNotice: null }

export const aiFixStore = makeStore<AiFixState>(() => AT_REST)

/** The errors that a repair has already been tried on; each try is a paid call of a model. */
let lastAutoFixSignature = ''

/** A build that was cancelled or kept from its verdict and a failed upload are not the code's fault. */
export const isRepairable = (result: CompileResult | null): boolean =>
  !!result && !result.success && !result.cancelled && !result.obstacle && result.operation !== 'upload'

export async function runAiFix(): Promise<void> {
  const { project, saveAllDirty } = editorStore.getState()
  if (aiFixStore.getState().fixing || !project) return
  // Two of them would edit one file.
  if (turnStore.getState().running) return showDuringTurn(neutral(t('aiFix.agentWorks')))
  const fqbn = deviceSelectionStore.getState().getFullFQBN()
  if (!fqbn) return aiFixStore.setState({ fixNotice: neutral(t('toolbar.selectBoard')) })

  const failed = compileStore.getState().result
  const buildId = newBuildId()
  aiFixStore.setState({ fixing: buildId, fixNotice: neutral(t('aiFix.working')) })
  const isSaved = (await saveAllDirty()).failed === 0
  const ending = isSaved
    ? await repair({ projectPath: project.path, fqbn, errors: failed?.errors ?? [], buildId })
    : {}

  if (aiFixStore.getState().fixing !== buildId) return
  const { buildId: shownId, setResult } = compileStore.getState()
  // The files are as they were, so the errors of what was tried in vain are in none of them.
  if (failed && shownId === buildId && !ending.fixed && !ending.cancelled) setResult(failed)
  lastAutoFixSignature = signatureOf(compileStore.getState().result)
  const fixNotice = isSaved ? noticeOf(ending) : neutral(whyNotSaved(t('aiFix.notSaved')))
  aiFixStore.setState({ fixing: null, fixNotice })
}

/** Never rejects. */
async function repair(request: Parameters<typeof bridge.compile.aiFix>[0]): Promise<AiFixResult> {
  const model = await resolveCommitModel()
  if (!model.ok) return model
  const answer = bridge.compile.aiFix({ ...request, modelRef: model.ref })
  return answer.catch((error) => ({ error: errorText(error) }))
}

function showDuringTurn(fixNotice: FixNotice): void {
  aiFixStore.setState({ fixNotice })
  const stop = turnStore.subscribe(({ running }) => {
    if (running) return
    stop()
    if (aiFixStore.getState().fixNotice === fixNotice) aiFixStore.setState({ fixNotice: null })
  })
}

/** Ends the repair of a project that is left, or it would go on changing files that nobody looks at. */
export function leaveRepair(): void {
  const { fixing } = aiFixStore.getState()
  aiFixStore.setState(AT_REST)
  if (fixing) bridge.project.cancelCompile(fixing).catch(ignoreFailure)
}

export function startAutomaticAiFix(): () => void {
  return joinStops(
    compileStore.subscribe((now, before) => {
      if (now.state === 'compiling' && before.state !== 'compiling' && !aiFixStore.getState().fixing) {
        lastAutoFixSignature = ''
        aiFixStore.setState({ fixNotice: null })
      }
      if (now.result !== before.result) fixIfNew()
    }),
    preferences.subscribe((now, before) => {
      if (now.autoAiFix !== before.autoAiFix) fixIfNew()
    }),
  )
}

function fixIfNew(): void {
  const { state, result } = compileStore.getState()
  const isWanted = preferences.getState().autoAiFix && isAvrGcc(toolchainStore.getState())
  if (!isWanted || state !== 'error' || !isRepairable(result) || aiFixStore.getState().fixing) return
  // The agent sees its own failures.
  if (turnStore.getState().running) return
  const signature = signatureOf(result)
  if (!signature || signature === lastAutoFixSignature) return
  lastAutoFixSignature = signature
  void runAiFix()
}

function signatureOf(result: CompileResult | null): string {
  return ofCategory(result?.errors ?? [], 'error')
    .map(({ line, message }) => `${line}:${message.slice(0, 30)}`)
    .join('|')
}

function noticeOf({ fixed, rounds = 0, appliedEdits, cancelled, error }: AiFixResult): FixNotice | null {
  if (cancelled) return null
  if (error) return neutral(t('aiFix.failed', { msg: error }))
  if (fixed) return { tone: 'success', text: t('aiFix.fixed') }
  return appliedEdits
    ? { tone: 'warning', text: t('aiFix.stillFailing', { rounds }) }
    : neutral(t('aiFix.cannot'))
}

const neutral = (text: string): FixNotice => ({ tone: 'neutral', text })
