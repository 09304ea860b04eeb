import type { AppTextKey } from '@larkspan/core/i18n/appTexts.ts'
import { useText } from '../../base/i18n/text.ts'

/** The line below a key's field. It keeps its room, so that the buttons stay where they are. */
export function KeyTestNote({ isTesting, problem }: { isTesting: boolean; problem?: AppTextKey }) {
  const t = useText()
  return (
    <p className="ui-note custom-models__note" role="status">
      {isTesting && t('ai.custom.validating')}
      {problem && <span className="ui-tone--error">{t(problem)}</span>}
      {problem === 'ai.custom.err.invalidKey' && ` · ${t('ai.custom.err.invalidKey.hint')}`}
    </p>
  )
}
