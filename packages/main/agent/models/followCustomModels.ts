/** Keeps the current provider in step with the user's list of models, so that a repair or a summary needs no chat first. */
import { readSetting } from '@larkspan/core/settings/settings.ts'
import type { CustomModel } from '@larkspan/core/types/provider.ts'
import { getExtra, getProviders, removeProvider } from '../../base/settings/store.ts'
import { setCurrentProvider } from './currentProvider.ts'

/** Nothing while a hosted model is chosen. */
export const chosenCustomModel = (): CustomModel | undefined =>
  getExtra('customModels').find(({ id }) => id === getExtra('activeModelId'))

export function followChosenModel(): void {
  const chosen = chosenCustomModel()
  if (chosen) setCurrentProvider({ ...chosen, type: chosen.provider })
}

/** The key of a model that was removed is neither kept nor used any longer. */
export function followCustomModels(previous: unknown): void {
  const [before, now] = [readSetting('customModels', previous), getExtra('customModels')]
  for (const { type, apiKey, model } of getProviders()) {
    const isIt = (custom: CustomModel) =>
      custom.provider === type && custom.apiKey === apiKey && custom.model === model
    if (before.some(isIt) && !now.some(isIt)) removeProvider(type)
  }
  followChosenModel()
}
