/** Whether a plugin's external toolchain is on this machine, and its installation in one click. */
import { errorText } from '@larkspan/core/result.ts'
import type { PluginManifest } from '@larkspan/core/types/plugin.ts'
import type { ToolchainInstallProgress, ToolchainStatus } from '@larkspan/core/types/plugin-runtime.ts'
import { CircleCheck, TriangleAlert } from 'lucide-react'
import { useCallback, useEffect, useRef, useState } from 'react'
import { bridge, toolchainAPI } from '../../base/bridge.ts'
import { t, useText } from '../../base/i18n/text.ts'
import { Button } from '../../base/kit/Button.tsx'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { makeStore } from '../../base/kit/makeStore.ts'
import { PathLabel } from '../../base/kit/PathLabel.tsx'
import { Progress } from '../../base/kit/Progress.tsx'
import { showToast } from '../../base/kit/showToast.ts'
import { useFocusRefresh } from '../../base/kit/useFocusRefresh.ts'

/**
 * The plugin's id is left out because it is the key in `installs`.
 */
type InstallProgress = Omit<ToolchainInstallProgress, 'pluginId'>

/**
 * An event of any other phase is ignored, and the row keeps showing the last progress until
 * install() ends.
 */
const SHOWN_PHASES = ['resolve', 'download', 'extract']

/** What is being installed, by plugin: it goes on while the panel shows something else. */
const installs = makeStore<Record<string, InstallProgress | undefined>>(() => ({}))

export function ToolchainRow({ manifest }: { manifest: PluginManifest }) {
  const { id: pluginId, installer, detection } = manifest
  const t = useText()
  const [status, setStatus] = useState<ToolchainStatus>()
  const progress = installs((all) => all[pluginId])
  // A ref, because the count must outlast a render without causing one.
  const latest = useRef(0)

  const loadStatus = useCallback(async () => {
    // Example: the request takes number 1, an event raises the count to 2, and the answer to
    // request 1 is then dropped. The later of two overlapping requests wins in the same way.
    const mine = ++latest.current
    const answer = await toolchainAPI.toolchain.status(pluginId).catch(ignoreFailure)
    // A change that was told meanwhile is newer.
    if (answer?.ok && mine === latest.current) setStatus(answer)
  }, [pluginId])
  // An installer program may have finished meanwhile.
  useFocusRefresh(loadStatus, [pluginId])

  useEffect(() => {
    void loadStatus()
    return toolchainAPI.toolchain.onStatusChanged((event) => {
      if (event.pluginId !== pluginId) return
      // Makes every request that is still under way out of date.
      latest.current++
      setStatus(event)
    })
  }, [pluginId, loadStatus])

  // Does not set the status itself: the row changes through the status event or the next
  // loadStatus. A cancelled dialog ends it without a word.
  async function choose() {
    const folder = await bridge.config.pickDirectory(null).catch(ignoreFailure)
    if (!folder) return
    const found = await toolchainAPI.toolchain.setPath(pluginId, folder).catch(ignoreFailure)
    if (found?.ok && !found.detected) showToast(t('toolchain.notThere'))
  }

  // Until a first status is known there is no row, rather than a false "not found".
  if (!status) return null
  if (status.detected) {
    return (
      <div className="toolchain-row is-ready">
        <CircleCheck size={14} />
        {t('toolchain.ready')}
        {status.active && <PathLabel path={status.active.path} />}
      </div>
    )
  }
  return (
    <div className="toolchain-row">
      <TriangleAlert size={14} />
      {t('toolchain.notFound')}
      {installer && (
        <Button
          size="sm"
          title={t('toolchain.installHint')}
          loading={!!progress}
          onClick={() => install(manifest)}
        >
          {progress ? progressText(progress) : t('toolchain.install')}
        </Button>
      )}
      {/* Without such a file no folder can be told from the right one. */}
      {detection?.validateFile && !progress && (
        <Button size="sm" onClick={choose}>
          {t('toolchain.choose')}
        </Button>
      )}
      {progress && <Progress sm value={percentOf(progress)} />}
    </div>
  )
}

/**
 * Stands outside the component and reports through `installs` and toasts, so it runs to its end
 * when the row is gone, and a row that is shown again finds the progress.
 */
async function install({ id, installer }: PluginManifest): Promise<void> {
  const { toolchain } = toolchainAPI
  const show = (progress?: InstallProgress) => installs.setState({ [id]: progress })
  // Shown before the first event, so the button is busy from the click on.
  show({ phase: 'resolve' })
  // Listens before the installation starts, or its first events could be missed. Events of other
  // plugins come here too, hence the comparison of ids.
  const stopListening = toolchain.onInstallProgress((event) => {
    if (event.pluginId === id && SHOWN_PHASES.includes(event.phase)) show(event)
  })
  try {
    const installed = await toolchain.install(id)
    // Tells every view of the plugin what it finds.
    const found = await toolchain.detect(id)
    // What counts is that the toolchain is found, not what install() answered. Failing that, the
    // toast gives the installer's error, and without one it says that the installation is
    // incomplete or that the installer was started.
    const isReady = found.ok && found.detected
    const pending = installer?.unzip ? 'toolchain.installIncomplete' : 'toolchain.installerStarted'
    showToast(isReady ? t('toolchain.ready') : installed.error || t(pending))
  } catch (error) {
    showToast(t('toolchain.installFailed', { msg: errorText(error) }))
  }
  // Reached after a failure too, since the catch above does not throw again. Without these two
  // lines the listener would stay and the button would remain busy.
  stopListening()
  show()
}

/**
 * 5 of 20 bytes give 25. An unknown or zero total gives 0 instead of a division by zero, and
 * receiving more than was announced stops at 100.
 */
function percentOf({ phase, received = 0, total }: InstallProgress): number {
  if (phase === 'extract') return 100
  return total ? Math.min(100, Math.round((received * 100) / total)) : 0
}

function progressText(progress: InstallProgress): string {
  const { phase, received = 0, total } = progress
  if (phase !== 'download') return t(phase === 'resolve' ? 'toolchain.resolving' : 'toolchain.extracting')
  if (!total) return t('toolchain.downloading')
  return t('toolchain.downloaded', {
    percent: percentOf(progress),
    received: inMegabytes(received),
    total: inMegabytes(total),
  })
}

/**
 * A megabyte is 1,048,576 bytes here, so 1,572,864 bytes give "1.5".
 */
const inMegabytes = (bytes: number): string => (bytes / 2 ** 20).toFixed(1)
