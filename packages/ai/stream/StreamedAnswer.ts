/** An answer while it arrives: each protocol's reader fills it, and it passes the pieces on at once. */
import type {
  AIToolChatResponse,
  StreamChunk,
  ThinkingBlock,
  TokenUsage,
  ToolDef,
} from '@larkspan/core/types/chat.ts'
import { type RawToolCall, toToolCall } from '../toolCalls.ts'
import { GrowingText } from './GrowingText.ts'

export class StreamedAnswer {
  readonly calls: RawToolCall[] = []
  readonly thinkingBlocks: ThinkingBlock[] = []
  finishReason?: string
  usage?: TokenUsage
  /** The service has sent all that is worth waiting for. */
  isEnded = false

  readonly #content = new GrowingText()
  readonly #reasoning = new GrowingText()
  readonly #onChunk: (chunk: StreamChunk) => void

  constructor(onChunk: (chunk: StreamChunk) => void) {
    this.#onChunk = onChunk
  }

  addText(piece: string): void {
    if (!piece) return
    this.#content.append(piece)
    this.#onChunk({ content: piece, done: false })
  }

  addReasoning(piece: string): void {
    if (!piece) return
    this.#reasoning.append(piece)
    this.#onChunk({ content: '', done: false, reasoning: piece })
  }

  announceToolCall(): void {
    this.#onChunk({ content: '', done: false, toolCall: true })
  }

  /** Sends the last chunk and gives what was collected. */
  finish(tools: readonly ToolDef[]): AIToolChatResponse {
    this.#onChunk({ content: '', done: true })
    const hasCalls = this.calls.length > 0
    const thinkingBlocks = this.thinkingBlocks.filter(isCompleteThinkingBlock)
    return {
      content: this.#content.toString() || (hasCalls ? null : ''),
      reasoning: this.#reasoning.toString() || undefined,
      toolCalls: hasCalls ? this.calls.map((call) => toToolCall(call, tools)) : undefined,
      // A finish reason is enough: some gateways never send the end marker, and a retry would double the cost.
      streamInterrupted: !this.isEnded && !this.finishReason,
      finishReason: this.finishReason,
      usage: this.usage,
      thinkingBlocks: thinkingBlocks.length > 0 ? thinkingBlocks : undefined,
    }
  }
}

/** The service refuses a block that comes back without its signature or data. */
export function isCompleteThinkingBlock(block: ThinkingBlock): boolean {
  return Boolean(block.type === 'thinking' ? block.signature : block.data)
}
