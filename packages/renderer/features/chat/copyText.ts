import { t } from '../../base/i18n/text.ts'
import { showToast } from '../../base/kit/showToast.ts'

/** Answers false, after a toast, when the clipboard cannot be written. */
export async function copyText(text: string): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(text)
    return true
  } catch {
    showToast(t('ai.step.copyFailed'))
    return false
  }
}
