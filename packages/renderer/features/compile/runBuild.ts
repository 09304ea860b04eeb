/**
 * The one road of a build that the user starts, from the toolbar or by a key: check, save, compile, and for an
 * upload go on to the board. Nothing here throws: every ending lands in the compile store and in a toast.
 */

import { errorText } from '@larkspan/core/result.ts'
import type { CapabilityParams, CapabilityResult, CompileResult } from '@larkspan/core/types/build.ts'
import { roreruzOZI, toolchainAPI } from '../../base/bridge.ts'
import { t } from '../../base/i18n/text.ts'
import { showToast } from '../../base/kit/showToast.ts'
import { ensureEditorVisible, uiStore } from '../../base/state/uiStore.ts'
import { deviceSelectionStore } from '../device/deviceSelectionStore.ts'
import { editorStore } from '../editor/editorStore.ts'
import { whyNotSaved } from '../editor/whyNotSaved.ts'
import { withMonitorClosed } from '../serial/monitorConnection.ts'
import { toolchainStore } from '../toolchain/toolchainStore.ts'
import { CANCELLED_RESULT, firstError, resultOf, withUploadReason } from './buildResults.ts'
import { type BuildOperation, compileStore, isUnderWay } from './compileStore.ts'

interface OwnRun {
  /** The request that the core is working on. */
  step?: BuildOperation
  /** What the completion event of that request brought; it comes before the answer. */
  completion?: CompileResult
  isCancelled?: boolean
  /** Its project was left: nothing more of this run is shown. */
  isAbandoned?: boolean
}

const TEXTS = {
  compile: { notSaved: 'toolbar.saveAbortedCompile', failed: 'toolbar.compileFailed' },
  upload: { notSaved: 'toolbar.saveAbortedUpload', failed: 'toolbar.uploadFailed' },
} as const

let current: OwnRun | null = null

/** The build that this page started and still waits for. While there is one, it decides the result, not the events. */
export const ownRun = (): OwnRun | null => current

export const compileSketch = (): Promise<void> => runBuild('compile')
export const uploadSketch = (): Promise<void> => runBuild('upload')

export async function cancelBuild(): Promise<void> {
  if (current) current.isCancelled = true
  if (current && !current.step) return
  await roreruzOZI.project.cancelCompile().catch((error) => showToast(errorText(error)))
}

/**
 * Forgets the last build when its project is left. Only closing the project also stops an upload or the agent's build;
 * a repair is stopped in any case, or it would go on changing files that nobody looks at.
 */
export async function leaveBuild(isClosing: boolean, isFixing: boolean): Promise<void> {
  const { state, clear } = compileStore.getState()
  if (current) {
    current.isAbandoned = current.isCancelled = true
    clear()
    if (isClosing || current.step === 'compile') await cancelBuild()
  } else if (isFixing || (isClosing && isUnderWay(state))) await cancelBuild().then(clear)
  else if (!isUnderWay(state)) clear()
}

export function finishBuild(result: CompileResult): void {
  const { addOutput, setResult } = compileStore.getState()
  const line = t(result.operation === 'upload' ? 'compile.uploadCancelled' : 'compile.cancelledLine')
  if (result.cancelled) addOutput({ type: 'stdout', line })
  setResult(result)
  // A build that works confirms the toolchain that was only guessed.
  if (result.success) void toolchainStore.getState().persistInferred()
}

async function runBuild(operation: BuildOperation): Promise<void> {
  const { project, saveAllDirty } = editorStore.getState()
  const { confirmed, clear, setState, setLastOp } = compileStore.getState()
  if (!project || confirmed) return
  clear()
  ensureEditorVisible()
  uiStore.getState().setBottomPanelTab('output')
  const missing = missingChoice(operation)
  if (missing) return showToast(missing)

  const run: OwnRun = {}
  current = run
  setState('compiling')
  setLastOp(operation)
  const params = {
    ...deviceSelectionStore.getState().buildCapabilityParams(project.path, project),
    verbose: true,
  }
  try {
    if ((await saveAllDirty()).failed > 0) {
      current = null
      setState('idle')
      showToast(whyNotSaved(t(TEXTS[operation].notSaved)))
    } else if (operation === 'compile') end(run, await request(run, 'compile', params))
    else end(run, await withMonitorClosed(() => compileAndUpload(run, params)))
  } catch (error) {
    end(run, { ...resultOf(refusal(error), undefined), operation })
  }
}

function missingChoice(operation: BuildOperation): string | null {
  const { info } = toolchainStore.getState()
  const { fqbn, port } = deviceSelectionStore.getState().getCompileInfo()
  if (info?.needsBoard && !fqbn) return t('toolbar.selectBoard')
  return operation === 'upload' && info?.needsPort && !port ? t('toolbar.selectPort') : null
}

async function compileAndUpload(run: OwnRun, params: CapabilityParams): Promise<CompileResult> {
  const compiled = await request(run, 'compile', params)
  if (!compiled.success) return compiled
  if (run.isCancelled) return { ...CANCELLED_RESULT, operation: 'upload' }
  const { setState, setProgress } = compileStore.getState()
  setProgress(0)
  setState('uploading')
  const uploaded = await request(run, 'upload', { ...params, verify: true })
  const result = withUploadReason(uploaded, run.completion?.outputLines)
  return result.success ? { ...result, errors: compiled.errors } : result
}

async function request(run: OwnRun, step: BuildOperation, params: CapabilityParams): Promise<CompileResult> {
  if (run.isCancelled) return CANCELLED_RESULT
  run.step = step
  run.completion = undefined
  const answer = await toolchainAPI.capability.run(capabilityFor(step), params).catch(refusal)
  run.step = undefined
  const result = resultOf(answer, run.completion)
  // A plugin's uploader that sends no events tells its output only in the answer.
  if (step === 'upload' && !run.completion && !result.success && !run.isAbandoned) {
    for (const line of result.outputLines) compileStore.getState().addOutput({ type: 'stderr', line })
  }
  return result
}

/** Some toolchains call their upload "flash". */
function capabilityFor(step: BuildOperation): string {
  const offered = toolchainStore.getState().info?.capabilities ?? []
  return step === 'upload' && !offered.includes('upload') && offered.includes('flash') ? 'flash' : step
}

function end(run: OwnRun, result: CompileResult): void {
  if (current === run) current = null
  if (run.isAbandoned) return
  finishBuild(result)
  if (result.success || result.cancelled) return
  const [headline] = firstError(result)?.message.split('\n') ?? []
  showToast(t(TEXTS[result.operation ?? 'compile'].failed, { msg: headline || t('terminal.unknownError') }))
}

const refusal = (error: unknown): CapabilityResult => ({ ok: false, error: errorText(error) })
