import type { AppTextKey } from '@larkspan/core/i18n/appTexts.ts'
import { modelConfigOf, resolveThinkingLevel } from '@larkspan/core/models/thinking.ts'
import type { ThinkingLevel } from '@larkspan/core/types/provider.ts'
import { Brain } from 'lucide-react'
import { useText } from '../../../base/i18n/text.ts'
import { preferences } from '../../../base/state/preferences.ts'
import { accessStore } from '../../modelAccess/accessStore.ts'
import { type ChatModel, setThinkingLevel, useActiveModel } from '../../modelAccess/models.ts'
import { Choice, Popover } from './Popover.tsx'

const LABELS: Record<ThinkingLevel, AppTextKey> = {
  fast: 'ai.thinking.fast',
  light: 'ai.thinking.light',
  standard: 'ai.thinking.standard',
  deep: 'ai.thinking.deep',
}

interface ThinkingLevels {
  model: ChatModel
  offered: ThinkingLevel[]
  current: ThinkingLevel
}

/** Nothing for a model whose reasoning cannot be set. */
export function useThinkingLevels(): ThinkingLevels | undefined {
  const model = useActiveModel()
  const provider = accessStore((state) => state.providers.find(({ type }) => type === model?.provider))
  const saved = preferences((state) => state.thinkingLevels)
  const offered = model && modelConfigOf(provider, model.model)?.thinkingLevels
  if (!model || !offered?.length) return undefined
  return { model, offered, current: resolveThinkingLevel(saved, model.provider, model.model) }
}

export function ThinkingLevelMenu(levels: ThinkingLevels) {
  const t = useText()
  const title = t('ai.thinking.current', { level: t(LABELS[levels.current]) })
  const icon = <Brain className={levels.current === 'fast' ? undefined : 'is-thinking'} />
  return (
    <Popover label={title} button={{ title, 'aria-label': title, icon, iconOnly: true }}>
      <ThinkingChoices {...levels} />
    </Popover>
  )
}

export function ThinkingChoices({ model, offered, current }: ThinkingLevels) {
  const t = useText()
  return (
    <section>
      <div className="menu__heading">{t('ai.thinking.current', { level: t(LABELS[current]) })}</div>
      {offered.map((level) => (
        <Choice key={level} isChosen={level === current} onChoose={() => setThinkingLevel(model, level)}>
          {t(LABELS[level])}
        </Choice>
      ))}
    </section>
  )
}
