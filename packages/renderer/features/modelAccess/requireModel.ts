/** What stands between the user and a model. */
import { t } from '../../base/i18n/text.ts'
import { showToast } from '../../base/kit/showToast.ts'
import { uiStore } from '../../base/state/uiStore.ts'
import { accessStore } from './accessStore.ts'
import { openSignIn } from './account.ts'
import { activeModel, loadMissingModels, useActiveModel } from './models.ts'

/** Answers whether there is a model to ask. Else it leads the user to one; what they have written must stay. */
export function requireModel(): boolean {
  if (activeModel()) return true
  const { hasAccountService, accountUser, builtInModels } = accessStore.getState()
  if (accountUser && builtInModels.length === 0) {
    showToast(t('ai.model.notLoaded'))
    void loadMissingModels()
  } else if (hasAccountService && !accountUser) {
    showToast(t('ai.model.signInFirst'))
    openSignIn()
  } else {
    showToast(t('ai.model.setUpFirst'))
    uiStore.getState().openSettings('models')
  }
  return false
}

/** Whether a sign-in is what is missing for an answer. */
export function useNeedsSignIn(): boolean {
  const model = useActiveModel()
  const isSignedOut = accessStore((state) => state.hasAccountService && !state.accountUser)
  return isSignedOut && !model
}
