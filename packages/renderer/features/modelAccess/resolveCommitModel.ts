import type { ModelRef } from '@larkspan/core/git/repository.ts'
import { errorText, type Result } from '@larkspan/core/result.ts'
import { bridge } from '../../base/bridge.ts'
import { t } from '../../base/i18n/text.ts'
import { preferences } from '../../base/state/preferences.ts'
import { activeModel, connectionOf, isCustomModel } from './models.ts'
import { accountObstacle } from './requireModel.ts'

/**
 * The chat's model, for a commit message, a merge, a repair or a summary. One on the user's own key becomes the core's
 * provider instead.
 */
export async function resolveCommitModel(): Promise<Result<{ ref?: ModelRef }>> {
  const chosen = activeModel()
  if (!chosen) {
    const obstacle = accountObstacle()
    if (obstacle) return { ok: false, error: t(`git.model.${obstacle}`) }
    const { activeModelId } = preferences.getState()
    return { ok: false, error: t(activeModelId ? 'git.model.stale' : 'git.model.none') }
  }
  if (!isCustomModel(chosen)) return { ok: true, ref: { provider: chosen.provider, model: chosen.model } }
  try {
    await bridge.ai.setProvider(connectionOf(chosen))
    return { ok: true }
  } catch (error) {
    return { ok: false, error: t('git.model.pushFailed', { msg: errorText(error) }) }
  }
}
