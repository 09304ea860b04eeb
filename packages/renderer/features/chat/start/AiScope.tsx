/** A small bench instrument that listens to the composer. A click switches it off or on. */
import { useEffect, useState } from 'react'
import { useText } from '../../../base/i18n/text.ts'
import { isMotionReduced } from '../../../base/isMotionReduced.ts'
import { Button } from '../../../base/kit/Button.tsx'
import { makeStore } from '../../../base/kit/makeStore.ts'
import { runScope } from './runScope.ts'

const PHASES = {
  boot: {
    ms: 760,
    picture: String.raw`
 _              _
| |   __ _  _ _| |__ ___ _ __  __ _  _ _
| |__/ _' || '_| / /(_-<| '_ \/ _' || ' \
|____\__,_||_| |_\_\/__/| .__/\__,_||_||_|`.slice(1),
  },
  shutdown: { ms: 520, picture: '▛▀▀▀▀▀▀▀▀▀▀▀▀▜\n▌ Larkspan ⏻ ▐\n▙▄▄▄▄▄▄▄▄▄▄▄▄▟' },
}

const scopeStore = makeStore(() => ({ isOn: true }))
const toggleScope = () => scopeStore.setState(({ isOn }) => ({ isOn: !isOn }))

export function AiScope() {
  const t = useText()
  const isOn = scopeStore((state) => state.isOn)
  const [phase, setPhase] = useState<keyof typeof PHASES>()
  useEffect(() => {
    if (!phase) return
    const timer = setTimeout(() => {
      if (phase === 'shutdown') toggleScope()
      setPhase(undefined)
    }, PHASES[phase].ms)
    return () => clearTimeout(timer)
  }, [phase])

  function flip() {
    if (phase) return
    if (!isMotionReduced()) setPhase(isOn ? 'shutdown' : 'boot')
    if (!isOn || isMotionReduced()) toggleScope()
  }

  if (!isOn) {
    return (
      <Button
        variant="ghost"
        size="sm"
        className="scope-switch"
        title={t('ai.scope.open')}
        icon={<i className="scope__lamp" />}
        onClick={flip}
      >
        {t('ai.scope.label')}
      </Button>
    )
  }
  return (
    <button type="button" className="scope" title={t('ai.scope.close')} onClick={flip}>
      <span className="scope__screen" aria-hidden="true">
        <canvas ref={showTrace} />
        {phase && <span className={`scope__picture scope__picture--${phase}`}>{PHASES[phase].picture}</span>}
      </span>
      <span className="scope__knobs">
        <i />
        <i />
      </span>
      <span className="scope__legend" aria-hidden="true">
        <i />
        <i />
        <i />
        <i className={phase === 'shutdown' ? 'scope__lamp' : 'scope__lamp is-lit'} />
        CH1 1V<span>2.5ms</span>
      </span>
    </button>
  )
}

const showTrace = (canvas: HTMLCanvasElement) => runScope(canvas)
