/**
 * The one road of a build that the user starts, from the toolbar or by a key: check, save, compile, and for an
 * upload go on to the board. Nothing here throws: every ending lands in the compile store and in a toast.
 */

import { errorText } from '@larkspan/core/result.ts'
import type { CapabilityParams, CompileResult } from '@larkspan/core/types/build.ts'
import type { ProjectInfo } from '@larkspan/core/types/project.ts'
import { bridge, toolchainAPI } from '../../base/bridge.ts'
import { t } from '../../base/i18n/text.ts'
import { showToast } from '../../base/kit/showToast.ts'
import { ensureEditorVisible } from '../../base/state/uiStore.ts'
import { deviceSelectionStore } from '../device/deviceSelectionStore.ts'
import { untilBoardTaken } from '../device/followDevices.ts'
import { isPortMissing } from '../device/isPortMissing.ts'
import { editorStore, whyNotSaved } from '../editor/editorStore.ts'
import { withMonitorClosed } from '../serial/monitorConnection.ts'
import { offerDevices, showToolchainTab } from '../toolchain/showToolchainTab.ts'
import { toolchainCan, toolchainStore } from '../toolchain/toolchainStore.ts'
import { aiFixStore } from './aiFix.ts'
import { showBuildOutput, showVerdict } from './buildOutput.ts'
import { CANCELLED_RESULT, firstError, headlineKey, LOST_RESULT, withError } from './buildResults.ts'
import { type BuildOperation, compileStore, newBuildId } from './compileStore.ts'
import { isBuildBusy } from './isBuildBusy.ts'

interface OwnRun {
  buildId: string
  project: ProjectInfo
  operation: BuildOperation
  /** The request that the core is working on. */
  step?: BuildOperation
  isCancelled?: boolean
}

const TEXTS = {
  compile: { notSaved: 'toolbar.saveAbortedCompile', failed: 'toolbar.compileFailed' },
  upload: { notSaved: 'toolbar.saveAbortedUpload', failed: 'toolbar.uploadFailed' },
} as const

/** A verdict that stood for less than this may not have been seen. */
const UNSEEN_MS = 5_000

let uploadedAt = -Infinity

/** The run that is shown. One whose project was left goes on without a place here. */
let current: OwnRun | null = null

/** Whether the build that is shown was started by this page. Its answer then decides the result, not its events. */
export const hasOwnBuild = (): boolean => current !== null

/** The agent's next build may take the place of a verdict at once; that of an upload is then told in a toast. */
export function giveWayToBuild(): void {
  const { state, lastOp } = compileStore.getState()
  const isShown = state === 'success' && lastOp === 'upload'
  if (isShown && performance.now() - uploadedAt < UNSEEN_MS) showToast(t('compile.uploaded'))
  uploadedAt = -Infinity
}

export const compileSketch = (): Promise<void> => runBuild('compile')
export const uploadSketch = (): Promise<void> => runBuild('upload')

/** Ends the build that is shown, else the repair that still waits for its model. */
export async function cancelBuild(): Promise<void> {
  if (current) current.isCancelled = true
  if (current && !current.step) return
  const { confirmed, buildId } = compileStore.getState()
  const id = confirmed ? buildId : aiFixStore.getState().fixing
  if (id) await bridge.project.cancelCompile(id).catch((error) => showToast(errorText(error)))
}

/** Forgets the last build when its project is left. Only closing the project also ends an upload or the agent's build. */
export function leaveBuild(isClosing: boolean): void {
  if (isClosing || (current && current.step !== 'upload')) void cancelBuild()
  current = null
  compileStore.getState().clear()
  compileStore.setState({ buildId: null })
}

export function finishBuild(result: CompileResult): void {
  const { addOutput, setResult } = compileStore.getState()
  const line = t(result.operation === 'upload' ? 'compile.uploadCancelled' : 'compile.cancelledLine')
  if (result.cancelled) addOutput({ type: 'stdout', line })
  setResult(result)
  if (!result.cancelled) showVerdict(result)
  // A build that works confirms the toolchain that was only guessed.
  if (result.success) void toolchainStore.getState().persistInferred()
}

async function runBuild(operation: BuildOperation): Promise<void> {
  const { project, saveAllDirty } = editorStore.getState()
  const { clear, setState, setLastOp } = compileStore.getState()
  if (!project || isBuildBusy()) return
  clear()
  ensureEditorVisible()
  showBuildOutput()
  const missing = missingChoice(operation)
  if (missing) {
    showToolchainTab('device')
    return showToast(missing)
  }

  const run: OwnRun = { buildId: newBuildId(), project, operation }
  current = run
  compileStore.setState({ buildId: run.buildId, isOwn: true })
  setState('compiling')
  setLastOp(operation)
  try {
    if ((await saveAllDirty()).failed > 0) {
      current = null
      setState('idle')
      return showToast(whyNotSaved(t(TEXTS[operation].notSaved)))
    }
    await untilBoardTaken()
    const { buildCapabilityParams } = deviceSelectionStore.getState()
    const params = { ...buildCapabilityParams(project.path, project), verbose: true }
    if (operation === 'compile') end(run, await request(run, 'compile', params))
    else end(run, await withMonitorClosed(() => compileAndUpload(run, params)))
  } catch (error) {
    end(run, withError({ ...LOST_RESULT, operation }, errorText(error)))
  }
}

function missingChoice(operation: BuildOperation): string | null {
  const { info } = toolchainStore.getState()
  const { fqbn, port } = deviceSelectionStore.getState().getCompileInfo()
  if (info?.needsBoard && !fqbn) return t('toolbar.selectBoard')
  return operation === 'upload' && info?.needsPort && !port ? t('toolbar.selectPort') : null
}

async function compileAndUpload(run: OwnRun, params: CapabilityParams): Promise<CompileResult> {
  // A toolchain that only uploads has nothing to compile, or does so by itself.
  const compiled = toolchainCan('compile')
    ? await request(run, 'compile', { ...params, forUpload: true })
    : undefined
  if (compiled && !compiled.success) return compiled
  if (run.isCancelled) return { ...CANCELLED_RESULT, operation: 'upload' }
  const { setState, setProgress } = compileStore.getState()
  setProgress(0)
  setState('uploading')
  const { port } = deviceSelectionStore.getState().getCompileInfo()
  const result = await request(run, 'upload', { ...params, verify: true })
  if (result.success) return { ...result, errors: compiled?.errors ?? result.errors }
  if (result.cancelled || !(await isPortMissing(port, run.project.path)) || run !== current) return result
  offerDevices()
  const reason = [t('compile.portMissing', { port }), firstError(result)?.message]
  return withError(result, reason.filter(Boolean).join('\n'))
}

/** Throws when the core does not say how the build has ended. */
async function request(run: OwnRun, step: BuildOperation, params: CapabilityParams): Promise<CompileResult> {
  if (run.isCancelled) return CANCELLED_RESULT
  run.step = step
  const answer = await toolchainAPI.capability.run(capabilityFor(step), params, run.buildId)
  run.step = undefined
  const { build, error, needsChoice } = answer
  if (!build) throw new Error(error)
  if (run !== current) return build
  if (needsChoice) offerDevices()
  const line = build.outputLines.join('\n')
  if (line) compileStore.getState().addOutput({ type: build.success ? 'stdout' : 'stderr', line })
  return build
}

const capabilityFor = (step: BuildOperation): string =>
  step === 'upload' && !toolchainCan('upload') && toolchainCan('flash') ? 'flash' : step

function end(run: OwnRun, result: CompileResult): void {
  const { operation = 'compile', obstacle } = result
  const [line] = firstError(result)?.message.split('\n') ?? []
  const msg = line || t('terminal.unknownError')
  const failure = obstacle && operation === 'compile' ? msg : t(TEXTS[operation].failed, { msg })
  if (run === current) {
    current = null
    finishBuild(result)
    if (result.success && run.operation === 'upload' && !result.inTerminal) uploadedAt = performance.now()
    if (!result.success && !result.cancelled) showToast(failure)
  } else if (run.operation === 'upload') {
    const text = result.success || result.cancelled ? t(headlineKey(result)) : failure
    showToast(t('compile.elsewhere', { project: run.project.name, text }))
  }
}
