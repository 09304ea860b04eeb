/** The model service that the user last chose with a key of their own. The choice lives in the settings. */
import { isDeepStrictEqual } from 'node:util'
import { createAIProvider } from '@larkspan/ai/createAIProvider.ts'
import { getAICache } from '@larkspan/ai/oneShot/AICache.ts'
import type { BaseAIProvider } from '@larkspan/ai/providers/BaseAIProvider.ts'
import { GenericProvider } from '@larkspan/ai/providers/GenericProvider.ts'
import { getProviderDisplayName } from '@larkspan/ai/registry/providerRegistry.ts'
import type { OwnModel } from '@larkspan/core/models/modelSpecs.ts'
import { resolveThinkingLevel } from '@larkspan/core/models/thinking.ts'
import type { StoredProvider } from '@larkspan/core/settings/AppConfig.ts'
import type { ThinkingLevel } from '@larkspan/core/types/provider.ts'
import {
  addProvider,
  getActiveProvider,
  getExtra,
  getProviders,
  setActiveProvider,
} from '../../base/settings/store.ts'

/** Kept for as long as its entry is: a provider learns the limits of its service. */
let made: { entry: StoredProvider; provider: BaseAIProvider; quick: BaseAIProvider } | undefined

export const getCurrentProvider = (): BaseAIProvider | undefined => providersOfEntry()?.provider

/** The same model with the least thinking, whatever level a turn that runs meanwhile has set. */
export const getQuickProvider = (): BaseAIProvider | undefined => providersOfEntry()?.quick

function providersOfEntry() {
  const entry = activeEntry()
  if (!entry) return undefined
  if (made?.entry !== entry) {
    const provider = createAIProvider(entry)
    setThinkingLevel(
      provider,
      resolveThinkingLevel(getExtra('thinkingLevels'), entry.type, provider.config.model),
    )
    const quick = createAIProvider(entry)
    setThinkingLevel(quick, 'fast')
    made = { entry, provider, quick }
  }
  return made
}

/** The page says it before every turn; saying the same again changes nothing. */
export function setCurrentProvider({ type, apiKey, model = '', baseURL = '' }: StoredProvider): void {
  const entry = { type, apiKey, model, baseURL, label: getProviderDisplayName(type) }
  if (isDeepStrictEqual(entry, activeEntry())) return
  addProvider(entry)
  setActiveProvider(type)
  getAICache().clear()
}

/** Anthropic's protocol has no levels. */
export function setThinkingLevel(provider: BaseAIProvider | undefined, level: ThinkingLevel): void {
  if (provider instanceof GenericProvider) provider.setThinkingLevel(level)
}

export const labelOf = ({ config }: BaseAIProvider): string => config.model || config.type

/** What the user has entered about the model besides its id. */
export function ownModelOf({ config: { model, baseURL } }: BaseAIProvider): OwnModel {
  const entered = getExtra('customModels').find(
    (custom) => custom.model === model && [baseURL, ''].includes(custom.baseURL.replace(/\/+$/, '')),
  )
  return { baseURL, label: entered?.label }
}

const activeEntry = () => getProviders().find(({ type }) => type === getActiveProvider())
