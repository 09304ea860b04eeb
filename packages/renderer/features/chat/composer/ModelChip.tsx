import { Settings } from 'lucide-react'
import type { ReactNode } from 'react'
import { useText } from '../../../base/i18n/text.ts'
import { Row } from '../../../base/kit/Row.tsx'
import { preferences } from '../../../base/state/preferences.ts'
import { uiStore } from '../../../base/state/uiStore.ts'
import { accessStore } from '../../modelAccess/accessStore.ts'
import { formatCreditsPrecise } from '../../modelAccess/formatFigures.ts'
import {
  type ChatModel,
  loadMissingModels,
  setActiveModelId,
  useActiveModel,
} from '../../modelAccess/models.ts'
import { ProviderAvatar } from '../../modelAccess/ProviderAvatar.tsx'
import { Choice, Popover } from './Popover.tsx'

/** The children stand at the foot of its menu. */
export function ModelChip({ children }: { children?: ReactNode }) {
  const t = useText()
  const active = useActiveModel()
  const hosted = accessStore((state) => state.builtInModels)
  const custom = preferences((state) => state.customModels)

  const drawModel = ({ id, provider, label, creditRate }: ChatModel & { creditRate?: number }) => (
    <Choice
      key={id}
      isChosen={id === active?.id}
      icon={<ProviderAvatar provider={provider} />}
      note={creditRate ? <kbd>×{formatCreditsPrecise(creditRate)}</kbd> : undefined}
      onChoose={() => setActiveModelId(id)}
    >
      {label}
    </Choice>
  )

  return (
    <Popover
      label={t('ai.model.select')}
      onOpen={loadMissingModels}
      button={{
        title: t('ai.model.select'),
        icon: active && <ProviderAvatar provider={active.provider} />,
        children: active?.label ?? t('ai.model.select'),
      }}
    >
      {hosted.length > 0 && <section>{hosted.map(drawModel)}</section>}
      <section>
        {custom.length > 0 && <div className="menu__heading">{t('ai.model.custom')}</div>}
        {custom.map(drawModel)}
        <Row role="menuitem" icon={<Settings />} onClick={() => uiStore.getState().openSettings('models')}>
          {t('ai.model.manage')}
        </Row>
      </section>
      {children}
    </Popover>
  )
}
