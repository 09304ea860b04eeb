/** The serial monitor's tab: its tools, the board's lines, and a field to answer in. */
import './serial.css'
import { ArrowDownToLine, Bug, Clock, Trash2, X } from 'lucide-react'
import { useState } from 'react'
import { bridge } from '../../base/bridge.ts'
import { useText } from '../../base/i18n/text.ts'
import { Button } from '../../base/kit/Button.tsx'
import { IconButton } from '../../base/kit/IconButton.tsx'
import { Select } from '../../base/kit/Select.tsx'
import { editorStore } from '../editor/editorStore.ts'
import { simulationStore } from '../simulator/simulationStore.ts'
import { withoutTime } from './arrivalTime.ts'
import { ratesWith, sketchRates } from './baudRates.ts'
import { MonitorLines } from './MonitorLines.tsx'
import { chooseBaudRate } from './monitorConnection.ts'
import { parseAnsi } from './parseAnsi.ts'
import { SendLine } from './SendLine.tsx'
import { SourceBadge, SourceButtons } from './SourceTools.tsx'
import { serialMonitorStore } from './serialMonitorStore.ts'
import { useShownLines, useShowsSimulation } from './useShownLines.ts'

const LINE_ENDINGS = [
  ['', 'monitor.ending.none'],
  ['\n', 'monitor.ending.lf'],
  ['\r', 'monitor.ending.cr'],
  ['\r\n', 'monitor.ending.both'],
] as const

export function SerialMonitor() {
  const t = useText()
  const baudRate = serialMonitorStore((state) => state.baudRate)
  const projectPath = editorStore((state) => state.project?.path ?? '')
  const sketchRate = sketchRates((rates) => rates[projectPath])
  const showsTimes = serialMonitorStore((state) => state.showsTimes)
  const showsSimulation = useShowsSimulation()
  const { lines } = useShownLines()
  const { toggleTimes, clearOutput } = serialMonitorStore.getState()
  const [ending, setEnding] = useState('\r\n')
  const [isFollowing, setFollowing] = useState(true)
  const [analysis, setAnalysis] = useState('')
  const [isAnalyzing, setAnalyzing] = useState(false)

  async function analyze() {
    setAnalyzing(true)
    const wholeLines = lines.filter((line) => line.endsWith('\n'))
    const answer = await bridge.monitor.analyzeCrash(wholeLines.map(bareText)).catch(() => undefined)
    setAnalysis(answer?.text ?? t('monitor.crash.failed'))
    setAnalyzing(false)
  }

  return (
    <div className="monitor">
      <div className="monitor__tools">
        <SourceBadge />
        <Select
          size="sm"
          className="monitor__rate"
          ariaLabel={t('monitor.baudRate')}
          options={ratesWith(sketchRate, baudRate).map((rate) => ({
            value: rate,
            label: t('monitor.baud', { rate }),
          }))}
          value={baudRate}
          onChange={chooseBaudRate}
        />
        <Select
          size="sm"
          className="monitor__ending"
          ariaLabel={t('monitor.lineEnding')}
          options={LINE_ENDINGS.map(([value, label]) => ({ value, label: t(label) }))}
          value={ending}
          onChange={setEnding}
        />
        <IconButton
          size="sm"
          label={t(showsTimes ? 'monitor.hideTimes' : 'monitor.showTimes')}
          icon={<Clock />}
          aria-pressed={showsTimes}
          onClick={toggleTimes}
        />
        <IconButton
          size="sm"
          label={t(isFollowing ? 'monitor.following' : 'monitor.notFollowing')}
          icon={<ArrowDownToLine />}
          aria-pressed={isFollowing}
          onClick={() => setFollowing(!isFollowing)}
        />
        <SourceButtons />
        <Button
          size="sm"
          variant="ghost"
          className="monitor__analyze"
          icon={<Bug />}
          title={t('monitor.crash.hint')}
          aria-label={t('monitor.crash.analyze')}
          disabled={lines.length === 0}
          loading={isAnalyzing}
          onClick={analyze}
        >
          {t('monitor.crash.analyze')}
        </Button>
        <IconButton
          size="sm"
          className="monitor__clear"
          label={t('monitor.clear')}
          icon={<Trash2 />}
          onClick={showsSimulation ? simulationStore.getState().clearSerial : clearOutput}
        />
      </div>
      {analysis && (
        <section className="monitor__analysis" aria-label={t('monitor.crash.title')}>
          <header>
            {t('monitor.crash.title')}
            <IconButton size="sm" label={t('common.close')} icon={<X />} onClick={() => setAnalysis('')} />
          </header>
          <pre>{analysis}</pre>
        </section>
      )}
      <MonitorLines key={String(showsSimulation)} isFollowing={isFollowing} onFollow={setFollowing} />
      <SendLine ending={ending} />
    </div>
  )
}

/** Some crash reports are known by how their line begins. */
const bareText = (line: string) =>
  parseAnsi(withoutTime(line))
    .map(({ text }) => text)
    .join('')
    .trimEnd()
