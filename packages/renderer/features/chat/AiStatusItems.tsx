/*
 * Shows two items in the status bar: the agent's mode, which a click changes to the next, and the
 * name of the account or model that answers. Both depend on that name, so without one nothing is
 * rendered.
 */
import { Sparkles } from 'lucide-react'
import { useText } from '../../base/i18n/text.ts'
import { StatusItem } from '../../base/kit/StatusItem.tsx'
import { preferences } from '../../base/state/preferences.ts'
import { accessStore } from '../modelAccess/accessStore.ts'
import { useActiveModel } from '../modelAccess/models.ts'
import { cycleAgentMode, MODE_LOOKS } from './agentModes.ts'

/** The agent's mode and who answers, once somebody does. */
export function AiStatusItems() {
  const t = useText()
  const mode = preferences((state) => state.agentMode)
  const user = accessStore((state) => state.accountUser)
  const model = useActiveModel()
  // A signed-in account goes before the active model, and one without a username gets a general
  // label.
  const name = user ? user.username || t('ai.model.account') : model?.label
  if (!name) return null
  const { icon: ModeIcon, label } = MODE_LOOKS[mode]
  return (
    <>
      <StatusItem
        icon={<ModeIcon />}
        title={`${t('ai.mode.current', { mode: t(label) })} · ${t('ai.mode.switchHint')}`}
        tone={mode === 'auto' ? 'warning' : undefined}
        onClick={cycleAgentMode}
      >
        {t(label)}
      </StatusItem>
      <StatusItem icon={<Sparkles />} title={name} isName>
        {name}
      </StatusItem>
    </>
  )
}
