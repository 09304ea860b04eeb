/** The model of a turn: on the user's own key or hosted by the account service. No turn knows which. */
import type { BaseAIProvider } from '@larkspan/ai/providers/BaseAIProvider.ts'
import type { OwnModel } from '@larkspan/core/models/modelSpecs.ts'
import type { AIToolChatResponse, ChatMessage, StreamChunk, ToolDef } from '@larkspan/core/types/chat.ts'
import type { ThinkingLevel } from '@larkspan/core/types/provider.ts'
import { streamAccountChat } from '../../account/streamAccountChat.ts'
import { labelOf, ownModelOf, setThinkingLevel } from './currentProvider.ts'

export interface TurnModel {
  execPath: 'local' | 'account'
  /** The provider's type, or the hosted provider's name. */
  type: string
  /** The model's name, else the type. */
  label: string
  /** On the user's own key. */
  own?: OwnModel
  /** One streamed request; it throws when that fails. */
  call(request: ModelCall): Promise<AIToolChatResponse>
}

export interface ModelCall {
  messages: readonly ChatMessage[]
  tools: readonly ToolDef[]
  thinkingLevel: ThinkingLevel
  onChunk(chunk: StreamChunk): void
  isCancelled(): boolean
}

export function ownKeyModel(provider: BaseAIProvider): TurnModel {
  return {
    execPath: 'local',
    type: provider.type,
    label: labelOf(provider),
    own: ownModelOf(provider),
    call({ messages, tools, thinkingLevel, onChunk, isCancelled }) {
      setThinkingLevel(provider, thinkingLevel)
      return provider.streamChatWithTools(messages, tools, onChunk, { isCancelled })
    },
  }
}

/** `owner` is for work that may outlast a sign-in: then nobody else's credits pay for it. */
export function hostedModel(providerName: string, modelName: string, owner?: string | null): TurnModel {
  return {
    execPath: 'account',
    type: providerName,
    label: modelName || providerName,
    call: (request) => streamAccountChat({ providerName, modelName, owner, ...request }),
  }
}
