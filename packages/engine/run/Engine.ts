/**
 * For a host that keeps no chats of its own; nothing in this program uses it, since `main/agent/turn` calls `runAgent`.
 * One chat session around that: its history, its last usage and a Stop of its own.
 */
import type { RunResult } from '@larkspan/core/types/agentRun.ts'
import type { ChatMessage, TokenUsage } from '@larkspan/core/types/chat.ts'
import type { AgentRunnerOptions } from './AgentRunnerOptions.ts'
import { runAgent } from './runAgent.ts'

export class Engine {
  #history: ChatMessage[] = []
  #lastUsage?: TokenUsage
  #isCancelled = false

  /** `messages` is the whole conversation; nothing of an earlier submit is added to it. One submit at a time. */
  async submit(options: AgentRunnerOptions): Promise<RunResult & { history: ChatMessage[] }> {
    const history = [...(options.messages ?? [])]
    this.#history = history
    this.#isCancelled = false
    const result = await runAgent({
      ...options,
      isCancelled: options.isCancelled ?? (() => this.#isCancelled),
      onHistoryMessage: (message) => {
        history.push(message)
        options.onHistoryMessage?.(message)
      },
    })
    this.#lastUsage = result.usage ?? this.#lastUsage
    return { ...result, history }
  }

  /** Stops the running submit, unless that brought its own `isCancelled`. */
  cancel(): void {
    this.#isCancelled = true
  }

  getHistory(): ChatMessage[] {
    return this.#history
  }

  getLastUsage(): TokenUsage | undefined {
    return this.#lastUsage
  }

  clearHistory(): void {
    this.#history = []
  }
}
