/** The models that the user can choose from: those of the account, and those on a key of their own. */
import { thinkingKey } from '@larkspan/core/models/thinking.ts'
import type { HostedProvider } from '@larkspan/core/types/account.ts'
import type { CustomModel, ThinkingLevel } from '@larkspan/core/types/provider.ts'
import { bridge } from '../../base/bridge.ts'
import { ignoreFailure } from '../../base/kit/ignoreFailure.ts'
import { preferences, setPreference } from '../../base/state/preferences.ts'
import { type AccountModel, accessStore } from './accessStore.ts'

export type ChatModel = AccountModel | CustomModel

const DEFAULT_MODEL_ID = 'deepseek-deepseek-flash'

export const MODEL_LABELS: Record<string, string> = {
  'deepseek-flash': 'DeepSeek V4.1 Flash',
  'deepseek-v4-flash': 'DeepSeek V4.1 Flash',
  'deepseek-v4-pro': 'DeepSeek V4 Pro',
  'MiniMax-M3.1-Flash': 'MiniMax M3.1 Flash',
  'MiniMax-M3': 'MiniMax M3',
  'mimo-v2.6-flash': 'MiMo V2.6 Flash',
  'mimo-v2.6-pro': 'MiMo V2.6 Pro',
}

export const isCustomModel = (model: ChatModel): model is CustomModel => 'apiKey' in model

/** How the core process reaches a model on the user's own key. */
export const connectionOf = ({ provider: type, apiKey, baseURL, model }: CustomModel) => ({
  type,
  apiKey,
  baseURL,
  model,
})

export function findModel(id: string): ChatModel | undefined {
  return [...accessStore.getState().builtInModels, ...preferences.getState().customModels].find(
    (model) => model.id === id,
  )
}

export const activeModel = (): ChatModel | undefined => findModel(preferences.getState().activeModelId)

export function useActiveModel(): ChatModel | undefined {
  const id = preferences((state) => state.activeModelId)
  const hosted = accessStore((state) => state.builtInModels.find((model) => model.id === id))
  const custom = preferences((state) => state.customModels.find((model) => model.id === id))
  return hosted ?? custom
}

export function setActiveModelId(id: string): void {
  void setPreference('activeModelId', id)
}

export function setThinkingLevel({ provider, model }: ChatModel, level: ThinkingLevel): void {
  void setPreference('thinkingLevels', {
    ...preferences.getState().thinkingLevels,
    [thinkingKey(provider, model)]: level,
  })
  bridge.ai.setThinkingLevel(level).catch(ignoreFailure)
}

/** Never fails: without an answer the list stays. */
export async function loadProviders(): Promise<void> {
  const providers = await bridge.ai.getProviders().catch(ignoreFailure)
  if (providers?.length) accessStore.setState({ providers })
}

/** Never fails. A chosen model that is no longer offered gives way to its provider's default. */
export async function loadBuiltinModels(): Promise<void> {
  const wasSignedIn = accessStore.getState().accountUser !== null
  const offers = (await bridge.ai.getBuiltinModels().catch(ignoreFailure)) ?? []
  const builtInModels = offers.flatMap(modelsOf)
  const hasLeft = wasSignedIn && accessStore.getState().accountUser === null
  if (builtInModels.length === 0 || hasLeft) return
  accessStore.setState({ builtInModels })
  if (activeModel()) return

  const former = offers.find(({ provider }) =>
    preferences.getState().activeModelId.startsWith(`${provider}-`),
  )
  const successor = former && findModel(`${former.provider}-${former.defaultModel}`)
  setActiveModelId((successor ?? findModel(DEFAULT_MODEL_ID) ?? builtInModels[0]!).id)
}

/** Asks again for a list that has never come. */
export async function loadMissingModels(): Promise<void> {
  if (accessStore.getState().builtInModels.length === 0) await loadBuiltinModels()
}

function modelsOf({
  provider,
  name,
  availableModels,
  defaultModel,
  creditRates,
}: HostedProvider): AccountModel[] {
  return (availableModels ?? (defaultModel ? [defaultModel] : [])).map((model) => ({
    id: `${provider}-${model}`,
    provider,
    model,
    label: MODEL_LABELS[model] ?? `${name || provider} ${model.split('-').at(-1)!.toUpperCase()}`,
    creditRate: creditRates?.[model],
  }))
}
