/** The two rings for flash and RAM, when the build's output holds a size report. */
import { useText } from '../../base/i18n/text.ts'
import { Progress } from '../../base/kit/Progress.tsx'
import { compileStore } from './compileStore.ts'
import { readMemoryUsage, type Usage, usagePercent, usageTone } from './memoryUsage.ts'
import { useAnimatedNumber } from './useAnimatedNumber.ts'

export function MemoryCards() {
  const t = useText()
  const entries = compileStore((state) => state.outputLines)
  const memory = readMemoryUsage(entries.map(({ line }) => line).join(''))
  if (!memory) return null
  return (
    <div className="compile__usage">
      <UsageCard label={t('compile.flash')} usage={memory.flash} />
      <UsageCard label={t('compile.ram')} usage={memory.ram} />
    </div>
  )
}

function UsageCard({ label, usage }: { label: string; usage: Usage }) {
  const percent = usagePercent(usage)
  const shownPercent = useAnimatedNumber(percent)
  const used = usage.used.toLocaleString()
  const capacity = usage.capacity.toLocaleString()
  return (
    <div className="usage">
      <Progress variant="circular" size={76} value={percent} color={usageTone(percent)}>
        <b>{Math.round(shownPercent)}%</b>
        <small>{used}</small>
      </Progress>
      <div>
        {label}
        <b>
          {used} <small>/ {capacity}</small>
        </b>
        <small>{capacity} bytes</small>
      </div>
    </div>
  )
}
