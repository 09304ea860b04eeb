/** What the page has a button or a key for but cannot do yet. A feature that arrives deletes its line. */
import type { AppTextKey } from '@larkspan/core/i18n/appTexts.ts'
import { t } from '../i18n/text.ts'
import { showToast } from '../kit/showToast.ts'

const MISSING = {
  settings: 'toolbar.settings',
  saveAs: 'menu.saveAs',
} satisfies Record<string, AppTextKey>

export function showMissing(feature: keyof typeof MISSING): void {
  showToast(t('app.missing', { name: t(MISSING[feature]) }))
}
