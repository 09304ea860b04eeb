/*
 * Boils the agents' counters down to a single entry of the status bar, which opens the agents tab
 * when clicked.
 */
import { Bot } from 'lucide-react'
import { useText } from '../../base/i18n/text.ts'
import { StatusItem } from '../../base/kit/StatusItem.tsx'
import { uiStore } from '../../base/state/uiStore.ts'
import { useAgentCounters } from './agentsStore.ts'

/** The most urgent of the inbox's counts; nothing while all agents rest. */
export function AgentsStatusItem() {
  const t = useText()
  const counts = useAgentCounters()
  const { needsInput: needs, working, review } = counts
  // The order of the names is the order of urgency. With review 2 and working 1 the text tells of
  // the 2 reviews, while the tone is still the accent of working.
  const shown = (['needsInput', 'review', 'working'] as const).find((name) => counts[name] > 0)
  if (!shown) return null
  const calmTone = working > 0 ? 'accent' : undefined
  return (
    <StatusItem
      icon={<Bot />}
      title={t('agents.statusbar.tooltip', { needs, working, review })}
      tone={needs > 0 ? 'warning' : calmTone}
      onClick={() => uiStore.getState().setLeftPanelTab('agents')}
    >
      {t(`agents.statusbar.${shown}`, { n: counts[shown] })}
    </StatusItem>
  )
}
