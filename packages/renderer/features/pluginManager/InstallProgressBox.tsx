import type { InstallProgress } from '@larkspan/core/types/plugin-runtime.ts'
import { useEffect, useState } from 'react'
import { bridge } from '../../base/bridge.ts'
import { useText } from '../../base/i18n/text.ts'
import { Progress } from '../../base/kit/Progress.tsx'
import { pluginManagerStore } from './pluginManagerStore.ts'

/** A quick installation would otherwise only flash. */
const SHOWN_AFTER_START_MS = 3_000
const SHOWN_AFTER_END_MS = 1_200

export function InstallProgressBox() {
  const t = useText()
  const progress = useInstallProgress()
  const shownAbove = pluginManagerStore((state) => state.error)
  if (!progress || progress.error === shownAbove) return null
  const { pluginId, name, phase, percent, error } = progress
  const title = t('pluginManager.progress', { what: name ? `${pluginId} · ${name}` : pluginId })
  return (
    <div className="install-progress ui-stack" role="status">
      <header>
        <span className="ui-cut">{title}</span>
        {percent === undefined ? t(`pluginManager.phase.${phase}`) : `${percent}%`}
      </header>
      {error && <p className="ui-note ui-tone--error">{error}</p>}
      {phase === 'done' && !error && (
        <p className="ui-note ui-tone--success">{t('pluginManager.progressDone')}</p>
      )}
      {!hasEnded(progress) && <Progress sm value={percent} ariaLabel={title} />}
    </div>
  )
}

function useInstallProgress(): InstallProgress | undefined {
  const [shown, setShown] = useState<InstallProgress>()
  useEffect(() => {
    let startedAt = 0
    let timer: ReturnType<typeof setTimeout> | undefined
    const stop = bridge.plugins.onInstallProgress((progress) => {
      clearTimeout(timer)
      // A dependency that fails does not end the installation, whose next event must not wipe out the reason.
      const isStart = progress.phase === 'install' || progress.phase === 'download-plugin'
      setShown((before) =>
        isStart || before?.pluginId !== progress.pluginId ? progress : { error: before.error, ...progress },
      )
      if (isStart) startedAt = Date.now()
      if (!hasEnded(progress)) return
      const delayMs = Math.max(startedAt + SHOWN_AFTER_START_MS - Date.now(), SHOWN_AFTER_END_MS)
      timer = setTimeout(() => setShown(undefined), delayMs)
    })
    return () => {
      stop()
      clearTimeout(timer)
    }
  }, [])
  return shown
}

const hasEnded = ({ phase }: InstallProgress) => phase === 'done' || phase === 'error'
