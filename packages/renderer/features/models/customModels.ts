/** The models on the user's own keys. Every change is stored at once, not with the Settings dialog's draft. */
import { isOnThisMachine } from '@larkspan/core/models/modelSpecs.ts'
import type { CustomModel } from '@larkspan/core/types/provider.ts'
import { preferences, setPreference } from '../../base/state/preferences.ts'
import { activeModel, setActiveModelId } from '../modelAccess/models.ts'

/** With the id of a listed model it takes that one's place. A user who has no model yet can chat with it at once. */
export function saveCustomModel(
  model: Omit<CustomModel, 'id'>,
  id = `custom_${Date.now().toString(36)}`,
): void {
  const { customModels } = preferences.getState()
  const at = customModels.findIndex((other) => other.id === id)
  const saved = { id, ...model }
  void setPreference('customModels', at < 0 ? [...customModels, saved] : customModels.with(at, saved))
  if (!activeModel()) setActiveModelId(id)
}

export function removeCustomModel(id: string): void {
  void setPreference(
    'customModels',
    preferences.getState().customModels.filter((model) => model.id !== id),
  )
}

/** A service on this machine usually asks for no key. */
export const needsKey = (baseURL: string): boolean => !isOnThisMachine(baseURL)
