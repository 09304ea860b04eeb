/** Running a software project, one that no toolchain builds, in the terminal. */
import { errorText } from '@larkspan/core/result.ts'
import type { RunCommandInfo } from '@larkspan/core/types/interpreters.ts'
import { bridge } from '../../base/bridge.ts'
import { t } from '../../base/i18n/text.ts'
import { makeStore } from '../../base/kit/makeStore.ts'
import { showToast } from '../../base/kit/showToast.ts'
import { editorStore, whyNotSaved } from '../editor/editorStore.ts'
import { runInShell, showTerminal } from '../terminal/shellSession.ts'
import { toolchainStore } from '../toolchain/toolchainStore.ts'

/**
 * Null in detected covers both no look yet and no project open, so a reader cannot tell the two
 * apart.
 */
export const runStore = makeStore<{ isBusy: boolean; detected: RunCommandInfo | null }>(() => ({
  isBusy: false,
  detected: null,
}))

/**
 * Number of the newest call to detectRunCommand; a call compares its own number with it before
 * writing to the store.
 */
let latestDetection = 0

export const canRunProject = (): boolean =>
  editorStore.getState().project !== null && !toolchainStore.getState().needsToolchain

export async function detectRunCommand(): Promise<RunCommandInfo | null> {
  const mine = ++latestDetection
  const { project } = editorStore.getState()
  const detected = project && (await bridge.project.detectRunCommand(project.path, project.projectType))
  // With calls 1 and 2 under way, call 1 finds the counter at 2 and leaves the store alone,
  // however late it ends. Its caller still gets its result.
  if (mine === latestDetection) runStore.setState({ detected })
  return detected
}

/** Saves every edit first. A shell that is open makes way for a new one in the project's folder. */
export async function runProjectCommand(): Promise<void> {
  if (runStore.getState().isBusy) return
  // Set before the first await, so that a second click during the save or the detection is turned
  // away by the check above.
  runStore.setState({ isBusy: true })
  try {
    if ((await editorStore.getState().saveAllDirty()).failed > 0)
      return showToast(whyNotSaved(t('toolbar.saveAbortedRun')))
    const detected = await detectRunCommand()
    showTerminal()
    if (detected?.available) runInShell(detected.command)
    else showToast(detected?.missingHint || t('run.noCommand'))
  } catch (error) {
    showToast(`${t('run.failed')}: ${errorText(error)}`)
  } finally {
    // Also reached by the early return after a failed save; a flag left on would block later runs.
    runStore.setState({ isBusy: false })
  }
}
