/** What the page has a button or a key for but cannot do yet. A feature that arrives deletes its line. */
import type { AppTextKey } from '@larkspan/core/i18n/appTexts.ts'
import { t } from '../base/i18n/text.ts'
import { showToast } from '../base/kit/showToast.ts'
import { uiStore } from '../base/state/uiStore.ts'

const MISSING = {
  cloneProject: 'file.cloneProject',
} satisfies Record<string, AppTextKey>

/** The fields of the UI store that ask for a dialog which nobody draws. */
const MISSING_DIALOGS = [['cloneProjectOpen', 'cloneProject']] as const

export function showMissing(feature: keyof typeof MISSING): void {
  showToast(t('app.missing', { name: t(MISSING[feature]) }))
}

/** Lets everybody ask for those dialogs as they will when the dialogs exist. */
export function answerMissingDialogs(): () => void {
  return uiStore.subscribe((state) => {
    for (const [field, feature] of MISSING_DIALOGS) {
      if (!state[field]) continue
      uiStore.setState({ [field]: false })
      showMissing(feature)
    }
  })
}
