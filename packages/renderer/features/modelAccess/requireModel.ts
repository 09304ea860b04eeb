/** What stands between the user and a model. */
import { t } from '../../base/i18n/text.ts'
import { showToast } from '../../base/kit/showToast.ts'
import { preferences } from '../../base/state/preferences.ts'
import { uiStore } from '../../base/state/uiStore.ts'
import { accessStore } from './accessStore.ts'
import { openSignIn } from './account.ts'
import { activeModel, loadMissingModels, setActiveModelId, useActiveModel } from './models.ts'

/** Answers whether there is a model to ask. Else it leads the user to one; what they have written must stay. */
export function requireModel(): boolean {
  if (activeModel()) return true
  const obstacle = accountObstacle()
  if (obstacle === 'signedOut') {
    showToast(t('ai.model.signInFirst'))
    openSignIn()
  } else if (obstacle) showToast(t('ai.model.notLoaded'))
  else {
    showToast(t('ai.model.setUpFirst'))
    uiStore.getState().openSettings('models')
  }
  return false
}

/** Why the account, if there is one, offers no model. A list that has never come is asked for again. */
export function accountObstacle(): 'signedOut' | 'notLoaded' | undefined {
  const { hasAccountService, accountUser, builtInModels } = accessStore.getState()
  if (!hasAccountService || builtInModels.length > 0) return undefined
  if (!accountUser) return 'signedOut'
  void loadMissingModels()
  return 'notLoaded'
}

/** For who would rather not sign in. Without such a model, the page opens that adds one. */
export function chooseOwnModel(): void {
  if (activeModel()) return
  const [model] = preferences.getState().customModels
  if (model) setActiveModelId(model.id)
  else uiStore.getState().openSettings('models')
}

/** Whether a sign-in is what is missing for an answer. */
export function useNeedsSignIn(): boolean {
  const model = useActiveModel()
  const isSignedOut = accessStore((state) => state.hasAccountService && !state.accountUser)
  return isSignedOut && !model
}
