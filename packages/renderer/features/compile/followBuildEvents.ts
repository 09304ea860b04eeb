/** Keeps the compile store in step with the core's build events, also for builds that the agent or a plugin starts. */
import type { OutputEvent } from '@larkspan/core/channels/arduino.ts'
import type { CompileResult } from '@larkspan/core/types/build.ts'
import type { ProjectInfo } from '@larkspan/core/types/project.ts'
import { roreruzOZI } from '../../base/bridge.ts'
import { uiStore } from '../../base/state/uiStore.ts'
import { onProjectSwitch } from '../editor/editorStore.ts'
import { aiFixStore } from './aiFix.ts'
import { withUploadReason } from './buildResults.ts'
import { compileStore, isUnderWay } from './compileStore.ts'
import { finishBuild, leaveBuild, ownRun } from './runBuild.ts'

/** Output that no progress follows (a library install, say) stops counting as a build after this long. */
const STRAY_OUTPUT_MS = 10_000

let strayTimer: ReturnType<typeof setTimeout> | undefined

export function followBuildEvents(): () => void {
  const stops = [
    roreruzOZI.compile.onProgress(unlessAbandoned(onCompileProgress)),
    roreruzOZI.compile.onOutput(unlessAbandoned(onOutput)),
    roreruzOZI.compile.onComplete(unlessAbandoned(onComplete)),
    roreruzOZI.upload.onProgress(unlessAbandoned(onUploadProgress)),
    onProjectSwitch(onSwitch),
  ]
  return () => {
    clearTimeout(strayTimer)
    for (const stop of stops) stop()
  }
}

function onSwitch(project: ProjectInfo | null): void {
  const { fixing } = aiFixStore.getState()
  aiFixStore.setState({ isAbandoned: fixing })
  void leaveBuild(project === null, fixing)
}

function unlessAbandoned<Payload>(handle: (payload: Payload) => void): (payload: Payload) => void {
  return (payload) => {
    if (!ownRun()?.isAbandoned && !aiFixStore.getState().isAbandoned) handle(payload)
  }
}

function onCompileProgress({ percent = 0 }: { percent?: number }): void {
  const { state, confirmed, clear, setState, setProgress } = compileStore.getState()
  if (!isUnderWay(state)) {
    clear()
    showOutput()
  }
  if (!confirmed) setState('compiling')
  setProgress(percent)
}

function onOutput(event: OutputEvent): void {
  if (!('line' in event)) return
  const { state, confirmed, setState, addOutput } = compileStore.getState()
  if (state === 'idle') {
    setState('compiling', false)
    showOutput()
  }
  addOutput(event)
  if (confirmed) return
  clearTimeout(strayTimer)
  strayTimer = setTimeout(forgetStrayBuild, STRAY_OUTPUT_MS)
}

function onComplete(result: CompileResult): void {
  const run = ownRun()
  const { state, setLastOp } = compileStore.getState()
  if (run) run.completion = result
  else if (result.operation === 'upload') {
    setLastOp('upload')
    finishBuild(withUploadReason(result))
  } else if (state !== 'uploading' && !(state === 'idle' && result.cancelled)) finishBuild(result)
}

/** The uploader reports its failure as a progress of 0. */
function onUploadProgress({ percent }: { percent: number }): void {
  const { setState, setLastOp, setProgress } = compileStore.getState()
  if (percent > 0) {
    setState('uploading')
    setLastOp('upload')
    setProgress(percent)
  } else if (!ownRun()) setState('error')
}

function forgetStrayBuild(): void {
  const { state, confirmed, setState } = compileStore.getState()
  if (state === 'compiling' && !confirmed) setState('idle')
}

const showOutput = () => uiStore.getState().setBottomPanelTab('output')
