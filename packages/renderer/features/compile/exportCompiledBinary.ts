import { errorText } from '@larkspan/core/result.ts'
import { bridge } from '../../base/bridge.ts'
import { t } from '../../base/i18n/text.ts'
import { showToast } from '../../base/kit/showToast.ts'
import { deviceSelectionStore } from '../device/deviceSelectionStore.ts'
import { editorStore, whyNotSaved } from '../editor/editorStore.ts'
import { showToolchainTab } from '../toolchain/showToolchainTab.ts'
import { toolchainStore } from '../toolchain/toolchainStore.ts'

/** Two exports at once would build in one folder. */
let isExporting = false

/** Compiles what the user sees into the project's `build` folder, which the core process then shows. */
export async function exportCompiledBinary(): Promise<void> {
  const { project, saveAllDirty } = editorStore.getState()
  if (!project) return
  const { fqbn } = deviceSelectionStore.getState().getCompileInfo()
  if (!fqbn) {
    const needsBoard = toolchainStore.getState().info?.needsBoard
    if (needsBoard) showToolchainTab('device')
    return showToast(t(needsBoard ? 'toolbar.selectBoard' : 'export.arduinoOnly'))
  }
  if ((await saveAllDirty()).failed > 0) return showToast(whyNotSaved(t('toolbar.saveAbortedCompile')))
  showToast(t('export.running'))
  if (isExporting) return
  isExporting = true
  try {
    const { buildPath } = await bridge.project.exportBinary(project.path, fqbn)
    showToast(t('export.done', { folder: buildPath }))
  } catch (error) {
    showToast(t('export.failed', { msg: errorText(error) }))
  } finally {
    isExporting = false
  }
}
