/*
 * Shows an agent's look as a toned badge with its translated status, pulsing only in the working
 * group.
 */
import { useText } from '../../base/i18n/text.ts'
import { Badge } from '../../base/kit/Badge.tsx'
import type { Look } from './looks.ts'

export function StatusBadge({ look: { group, statusKey, tone } }: { look: Look }) {
  const t = useText()
  return (
    <Badge dot tone={tone} pulse={group === 'working'}>
      {t(statusKey)}
    </Badge>
  )
}
