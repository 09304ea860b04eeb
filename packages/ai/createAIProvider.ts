/** The door of the package: a client for the service that the settings name. */
import type { ProviderSettings } from '@larkspan/core/types/provider.ts'
import type { BaseAIProvider } from './providers/BaseAIProvider.ts'
import { ClaudeProvider } from './providers/ClaudeProvider.ts'
import { GenericProvider } from './providers/GenericProvider.ts'

export function createAIProvider(settings: ProviderSettings): BaseAIProvider {
  return settings.type === 'claude' ? new ClaudeProvider(settings) : new GenericProvider(settings)
}
