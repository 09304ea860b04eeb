import type { Result } from '@larkspan/core/result.ts'
import { t } from '../../base/i18n/text.ts'
import { editorStore } from '../editor/editorStore.ts'
import { answerOf } from './gitStore.ts'

/**
 * For a request that reads or rewrites files. Git knows nothing of what was only typed: it would be in no commit and no
 * undo point, and saving it later would undo what git has written.
 */
export async function saveEditsFirst<T extends object>(
  request: () => Promise<Result<T>>,
): Promise<Result<T>> {
  const { failed } = await editorStore.getState().saveAllDirty()
  return failed > 0 ? { ok: false, error: t('git.panel.unsaved') } : answerOf(request())
}
