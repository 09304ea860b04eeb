import type { Result } from '@larkspan/core/result.ts'
import { t } from '../../base/i18n/text.ts'
import { editorStore } from '../editor/editorStore.ts'
import { answerOf } from './gitStore.ts'

/**
 * For a request that rewrites files. Their tabs then take the new text; what was only typed would be in no undo
 * point and unknown to the check that protects newer work, and saving it later would undo what git has written.
 */
export async function saveEditsFirst<T extends object>(
  request: () => Promise<Result<T>>,
): Promise<Result<T>> {
  const { failed } = await editorStore.getState().saveAllDirty()
  return failed > 0 ? { ok: false, error: t('git.panel.unsaved') } : answerOf(request())
}
