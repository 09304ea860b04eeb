/** The one table of model services: the built-in ones, with the vendor's list laid over them until the next start. */
import { modelConfigOf } from '@larkspan/core/models/thinking.ts'
import type { ModelConfig, ProviderEntry } from '@larkspan/core/types/provider.ts'
import { BUILT_IN_PROVIDERS } from './builtInProviders.ts'

export const PROVIDER_REGISTRY: ProviderEntry[] = [...BUILT_IN_PROVIDERS]

const EMPTY_ENTRY = { displayName: '', defaultModel: '', baseURL: '', models: [], iconName: '' }

export function getProviderEntry(type: string): ProviderEntry | undefined {
  return PROVIDER_REGISTRY.find((entry) => entry.type === type)
}

export function getProviderModels(type: string): string[] {
  return getProviderEntry(type)?.models ?? []
}

export function getProviderDisplayName(type: string): string {
  return getProviderEntry(type)?.displayName || type
}

export function getModelConfig(type: string, modelId: string): ModelConfig | undefined {
  return modelConfigOf(getProviderEntry(type), modelId)
}

/** Each field that an entry holds replaces the known one whole; an entry of a new type is appended. */
export function mergeProviders(
  serverEntries: (Pick<ProviderEntry, 'type'> & Partial<ProviderEntry>)[],
): void {
  for (const entry of serverEntries) {
    const index = PROVIDER_REGISTRY.findIndex(({ type }) => type === entry.type)
    if (index < 0) PROVIDER_REGISTRY.push({ ...EMPTY_ENTRY, ...entry })
    else PROVIDER_REGISTRY[index] = { ...PROVIDER_REGISTRY[index]!, ...entry }
  }
}
