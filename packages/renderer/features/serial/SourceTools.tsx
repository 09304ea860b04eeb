/** The monitor's tools that depend on its source: which one it is, how it stands, and the buttons that start it. */
import { CircuitBoard, Pause, Play, Plug, Unplug } from 'lucide-react'
import { useText } from '../../base/i18n/text.ts'
import { Badge } from '../../base/kit/Badge.tsx'
import { Button } from '../../base/kit/Button.tsx'
import { IconButton } from '../../base/kit/IconButton.tsx'
import { deviceSelectionStore } from '../device/deviceSelectionStore.ts'
import { simulationStore } from '../simulator/simulationStore.ts'
import { closeMonitor, connectMonitor } from './monitorConnection.ts'
import { serialMonitorStore } from './serialMonitorStore.ts'
import { useHasSimulation, useShowsSimulation } from './useShownLines.ts'

function usePort() {
  const connected = serialMonitorStore((state) => state.connected)
  const openPort = serialMonitorStore((state) => state.port)
  const selectedPort = deviceSelectionStore((state) => state.getCompileInfo().port)
  return { connected, port: connected ? openPort : selectedPort }
}

export function SourceBadge() {
  const t = useText()
  const { connected, port } = usePort()
  const running = simulationStore((state) => state.running)
  const hasSimulation = useHasSimulation()
  const showsSimulation = useShowsSimulation()
  const [name, isLive] = showsSimulation ? [t('monitor.simSource'), running] : [port, connected]
  return (
    <>
      <Badge tone={isLive ? 'success' : 'neutral'} dot pulse={isLive}>
        <span className={showsSimulation ? 'ui-cut' : 'ui-cut ui-cut--front'} title={name}>
          <bdi>{name || '—'}</bdi>
        </span>
      </Badge>
      {hasSimulation && (
        <IconButton
          size="sm"
          label={t('monitor.simSource')}
          title={`${t('monitor.simSource')} · ${t(showsSimulation ? 'monitor.connectHint' : 'monitor.simHint')}`}
          icon={<CircuitBoard />}
          aria-pressed={showsSimulation}
          onClick={() => serialMonitorStore.setState({ source: showsSimulation ? 'hardware' : 'simulation' })}
        />
      )}
    </>
  )
}

/** The simulation takes the place of a board that is not connected, and must not be in its way. */
export function SourceButtons() {
  const { connected, port } = usePort()
  const showsSimulation = useShowsSimulation()
  return (
    <>
      {showsSimulation && <RunSimulationButton />}
      {(!showsSimulation || (port && !connected)) && <ConnectButton />}
    </>
  )
}

function ConnectButton() {
  const t = useText()
  const { connected, port } = usePort()
  return (
    <Button
      size="sm"
      className="monitor__connect"
      variant={connected ? 'danger-ghost' : 'primary'}
      icon={connected ? <Unplug /> : <Plug />}
      onClick={() => (connected ? closeMonitor() : connectMonitor(port))}
    >
      {t(connected ? 'monitor.disconnect' : 'monitor.connect')}
    </Button>
  )
}

function RunSimulationButton() {
  const t = useText()
  const ready = simulationStore((state) => state.ready)
  const running = simulationStore((state) => state.running)
  const { run, pause, openView } = simulationStore.getState()
  const [label, action] = running
    ? (['sim.pause', pause] as const)
    : ready
      ? (['sim.run', run] as const)
      : (['monitor.openSim', openView] as const)
  return (
    <Button
      size="sm"
      className="monitor__connect"
      variant={running ? 'danger-ghost' : 'primary'}
      icon={running ? <Pause /> : <Play />}
      onClick={action}
    >
      {t(label)}
    </Button>
  )
}
