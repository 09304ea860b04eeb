/** The plotter's tab. Its data lasts as long as the tab is shown and the port stays open. */
import './serial.css'
import type { AppTextKey } from '@larkspan/core/i18n/appTexts.ts'
import { useEffect, useRef, useState } from 'react'
import { useText } from '../../base/i18n/text.ts'
import { MAX_SERIES, type PlotContent } from './Plot.ts'
import { runPlotter } from './runPlotter.ts'
import { serialMonitorStore } from './serialMonitorStore.ts'

const HINTS: Partial<Record<PlotContent, AppTextKey>> = {
  words: 'plotter.noNumbers',
  cut: 'plotter.cut',
}

export function SerialPlotter() {
  const connected = serialMonitorStore((state) => state.connected)
  return <Chart key={String(connected)} connected={connected} />
}

function Chart({ connected }: { connected: boolean }) {
  const t = useText()
  const canvas = useRef<HTMLCanvasElement>(null)
  const [content, setContent] = useState<PlotContent>('nothing')
  const emptyHint = connected ? 'plotter.waiting' : 'plotter.connectHint'
  const hint = content === 'nothing' ? emptyHint : HINTS[content]

  useEffect(() => {
    const running = new AbortController()
    runPlotter(canvas.current!, running.signal, setContent)
    return () => running.abort()
  }, [])

  return (
    <div className="plotter">
      <canvas
        ref={canvas}
        role="img"
        tabIndex={0}
        aria-label={t('panel.plotter')}
        aria-description={t('plotter.keys')}
      />
      {hint && <p className={`monitor__hint plotter__${content}`}>{t(hint, { count: MAX_SERIES })}</p>}
    </div>
  )
}
