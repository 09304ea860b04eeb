import type { AppTextKey } from '@larkspan/core/i18n/appTexts.ts'
import { cutWithEllipsis } from '@larkspan/core/text/cutText.ts'
import { History } from 'lucide-react'
import { useState } from 'react'
import { useText } from '../../../base/i18n/text.ts'
import { Button } from '../../../base/kit/Button.tsx'
import { editorStore } from '../../editor/editorStore.ts'
import { baseName } from '../../editor/paths.ts'
import { otherProjectOf } from '../turn/otherProject.ts'
import { applyRewind, closeRewind } from '../turn/rewind.ts'
import type { RewindRequest } from '../turn/turnStore.ts'
import type { UndoScope } from '../turn/undoTurn.ts'
import { DecisionCard } from './DecisionCard.tsx'

const MAX_TARGET_CHARS = 60
const MAX_TURN_CHARS = 30
const MAX_NAMES_CHARS = 200

const REWIND_MODES: [scope: UndoScope, label: AppTextKey, description: AppTextKey][] = [
  ['conversation', 'ai.rewind.mode.conversation', 'ai.rewind.mode.conversation.desc'],
  ['code', 'ai.rewind.mode.code', 'ai.rewind.mode.code.desc'],
  ['both', 'ai.rewind.mode.both', 'ai.rewind.mode.both.desc'],
]

export function RewindDialog({ request }: { request: RewindRequest }) {
  const t = useText()
  const [chosen, setChosen] = useState<UndoScope>('conversation')
  const [isBusy, setBusy] = useState(false)
  const { target, removedCount, batches, settled } = request
  const paths = batches.flatMap((batch) => batch.paths)
  const files = new Set(paths).size
  editorStore((state) => state.project) // another one may open while the card is here
  const otherProject = otherProjectOf(paths)
  const lines = batches.reduce(
    (sum, { linesChanged, added = 0, removed = 0 }) => sum + Math.max(linesChanged, added, removed),
    0,
  )

  const namesOf = (turns: typeof settled) =>
    cutWithEllipsis(
      turns.map(({ text }) => `“${cutWithEllipsis(text, MAX_TURN_CHARS)}”`).join(t('common.listSeparator')),
      MAX_NAMES_CHARS,
    )
  const inCheckpoints = settled.filter(({ hasCheckpoint }) => hasCheckpoint)

  function confirm() {
    setBusy(true)
    void applyRewind(request, chosen)
  }

  return (
    <DecisionCard
      kind="question"
      icon={<History />}
      title={t('ai.rewind.dialogTitle')}
      isAsked
      footer={
        <div className="decision__buttons">
          <Button variant="primary" disabled={isBusy} onClick={confirm}>
            {t(isBusy ? 'ai.rewind.busy' : 'ai.rewind.confirm')}
          </Button>
          <Button variant="outline" disabled={isBusy} onClick={closeRewind}>
            {t('ai.rewind.cancel')}
          </Button>
        </div>
      }
    >
      <div>
        {t('ai.rewind.target', {
          text: cutWithEllipsis(target.content, MAX_TARGET_CHARS) || t('ai.rail.empty'),
        })}
      </div>
      <p>
        {t('ai.rewind.removeCount', { n: removedCount })}
        {files > 0 ? t('ai.rewind.codeAvailable', { files, lines }) : t('ai.rewind.codeNone')}
      </p>
      <fieldset className="decision__options" disabled={isBusy}>
        {REWIND_MODES.map(([scope, label, description]) => (
          <label key={scope} className="ui-option-card">
            <input
              type="radio"
              name="rewind"
              checked={scope === chosen}
              disabled={scope !== 'conversation' && files === 0}
              onChange={() => setChosen(scope)}
            />
            <span>
              {t(label)}
              <small>{t(description)}</small>
            </span>
          </label>
        ))}
      </fieldset>
      <p className="decision__warning">{t('ai.rewind.note')}</p>
      {settled.length > 0 && (
        <p className="decision__warning">
          {t('ai.rewind.settled', { n: settled.length, names: namesOf(settled) })}
          {inCheckpoints.length > 0 && t('ai.rewind.inCheckpoints', { names: namesOf(inCheckpoints) })}
        </p>
      )}
      {otherProject && (
        <p className="decision__warning" title={otherProject}>
          {t('ai.otherProject.warning', { name: baseName(otherProject) })}
        </p>
      )}
    </DecisionCard>
  )
}
