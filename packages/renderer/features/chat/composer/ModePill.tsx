import { useText } from '../../../base/i18n/text.ts'
import { preferences } from '../../../base/state/preferences.ts'
import { AGENT_MODES, MODE_LOOKS, setAgentMode } from '../agentModes.ts'
import { Choice, Popover } from './Popover.tsx'

export function ModePill() {
  const t = useText()
  const { icon: Icon, label } = MODE_LOOKS[preferences((state) => state.agentMode)]
  const title = `${t('ai.mode.current', { mode: t(label) })} · ${t('ai.mode.switchHint')}`
  return (
    <Popover label={t('ai.mode.menuLabel')} button={{ title, icon: <Icon />, children: t(label) }}>
      <ModeChoices />
    </Popover>
  )
}

export function ModeChoices() {
  const t = useText()
  const current = preferences((state) => state.agentMode)
  return (
    <section>
      <div className="menu__heading">{t('ai.mode.switchHint')}</div>
      {AGENT_MODES.map((mode) => {
        const { icon: Icon, label, description } = MODE_LOOKS[mode]
        return (
          <Choice key={mode} isChosen={mode === current} icon={<Icon />} onChoose={() => setAgentMode(mode)}>
            {t(label)}
            <small>{t(description)}</small>
          </Choice>
        )
      })}
    </section>
  )
}
