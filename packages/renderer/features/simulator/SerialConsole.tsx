import { Activity } from 'lucide-react'
import { useLayoutEffect, useRef } from 'react'
import { useText } from '../../base/i18n/text.ts'
import { LinkButton } from '../../base/kit/LinkButton.tsx'
import { withoutHeaps } from '../../base/kit/withoutHeaps.ts'
import { simulationStore } from './simulationStore.ts'

const NEAR_END_PX = 40
/** They are drawn anew with each that comes. */
const LINES_SHOWN = 500

/** What the firmware prints. It follows new output unless the user has scrolled away from the end. */
export function SerialConsole() {
  const t = useText()
  const { lines } = simulationStore((state) => state.serial)
  const newest = lines.slice(-LINES_SHOWN)
  if (newest.length < lines.length) newest[0] = `${t('sim.olderInMonitor')}\n`
  const area = useRef<HTMLPreElement>(null)
  const isFollowing = useRef(true)

  useLayoutEffect(() => {
    if (isFollowing.current) area.current!.scrollTop = area.current!.scrollHeight
  })

  function noteScroll() {
    const { scrollTop, scrollHeight, clientHeight } = area.current!
    isFollowing.current = scrollHeight - scrollTop - clientHeight <= NEAR_END_PX
  }

  return (
    <section className="sim__serial">
      <h3 className="ui-section-title">
        <Activity />
        {t('sim.serial')}
        <LinkButton onClick={simulationStore.getState().clearSerial}>{t('sim.clear')}</LinkButton>
      </h3>
      <pre
        ref={area}
        className="sim__console"
        role="log"
        aria-live="off"
        aria-label={t('sim.serial')}
        onScroll={noteScroll}
      >
        {withoutHeaps(newest.join(''))}
      </pre>
    </section>
  )
}
