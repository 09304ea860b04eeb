/** One configured server: its status, and the one attempt or connection that it has at a time. */
import { setTimeout as delay } from 'node:timers/promises'
import { asFailure, errorText, type Result } from '@larkspan/core/result.ts'
import type { MCPServerConfig, McpServerStatus } from '@larkspan/core/types/mcp.ts'
import { say } from '../../base/say.ts'
import { createConnection } from './createConnection.ts'
import type { McpConnection } from './McpConnection.ts'
import { clearStoredOAuth, OAuthAuthorizationError } from './OAuthProvider.ts'
import { signIn } from './signIn.ts'

const RETRY_COOLDOWN_MS = 15_000
/** How long a turn of the agent waits for a server that somebody else has begun to connect, or that had gone away. */
const JOIN_ATTEMPT_MS = 3_000

export class McpServer {
  config: MCPServerConfig
  status: McpServerStatus
  /** Only while the state is "connected". */
  connection?: McpConnection
  readonly #onStatusChange: () => void
  #attempt?: { result: Promise<Result>; isSignIn: boolean }
  /** Aborted when the attempt or the connection is given up; what it does afterwards changes nothing. */
  #lifetime = new AbortController()
  #failedAt = 0
  #hasWorked = false
  #usesSignIn = false

  constructor(config: MCPServerConfig, onStatusChange: () => void) {
    this.config = config
    this.status = { serverName: config.name, state: 'disabled' }
    this.#onStatusChange = onStatusChange
  }

  /** Brings the server to what its entry says. A retry is waited for only where the server has worked before. */
  async apply(config: MCPServerConfig): Promise<unknown> {
    const isChanged = connectionKey(config) !== connectionKey(this.config)
    this.config = config
    if (!config.enabled) return this.disconnect()
    if (isChanged || this.status.state === 'disabled') return this.#begin(false)
    const isRetry = this.status.state === 'failed' && performance.now() - this.#failedAt >= RETRY_COOLDOWN_MS
    if (isRetry) void this.#begin(false)
    if (this.status.state === 'connecting' && (!isRetry || this.#hasWorked))
      return Promise.race([this.#attempt?.result, delay(JOIN_ATTEMPT_MS, undefined, { ref: false })])
  }

  /** Answers when the user has signed in and the server is connected. A second caller shares the sign-in. */
  async authorize(): Promise<Result> {
    if (this.status.state === 'disabled') return { ok: false, error: say('mcp.notConfigured') }
    if (!this.#attempt) return this.#begin(Boolean(this.config.url))
    return this.#attempt.isSignIn ? this.#attempt.result : { ok: false, error: say('mcp.stillConnecting') }
  }

  async clearAuth(): Promise<void> {
    if (!this.config.url) return
    clearStoredOAuth(this.config.url)
    await this.#giveUp({ state: 'needs-auth' })
  }

  /** Ends an attempt under way too. Resolves when the server's process is gone. */
  async disconnect(): Promise<void> {
    if (this.status.state !== 'disabled') await this.#giveUp({ state: 'disabled' })
  }

  #begin(isSignIn: boolean): Promise<Result> {
    this.#usesSignIn ||= isSignIn
    const closing = this.#giveUp({ state: 'connecting' })
    const { signal } = this.#lifetime
    const result = closing
      .then(() => (isSignIn ? this.#signInAndConnect(signal) : this.#connect(signal)))
      .finally(() => {
        if (!signal.aborted) this.#attempt = undefined
      })
    this.#attempt = { result, isSignIn }
    return result
  }

  async #giveUp(status: Omit<McpServerStatus, 'serverName'>): Promise<void> {
    this.#lifetime.abort(new Error(say('mcp.auth.cancelled')))
    this.#lifetime = new AbortController()
    const ending = [this.#attempt?.result, this.connection?.close()]
    this.#attempt = undefined
    this.connection = undefined
    this.#report(status)
    await Promise.all(ending)
  }

  async #signInAndConnect(signal: AbortSignal): Promise<Result> {
    try {
      await signIn(this.config, signal, () => this.#report({ state: 'needs-auth', awaitingAuth: true }))
    } catch (error) {
      if (signal.aborted) return asFailure(error)
      // Once the browser was open, only the user can go on. What came before may pass, as a lost network does.
      if (this.status.awaitingAuth) this.#report({ state: 'needs-auth', error: errorText(error) })
      else this.#fail(errorText(error))
      return asFailure(error)
    }
    return this.#connect(signal)
  }

  async #connect(signal: AbortSignal): Promise<Result> {
    const { name } = this.config
    let connection: McpConnection | undefined
    try {
      connection = await createConnection(this.config)
      await connection.open(signal)
      signal.throwIfAborted()
      this.connection = connection
      this.#hasWorked = true
      this.#report({ state: 'connected', toolCount: connection.tools.length })
      console.log(`[MCP] 已连接 ${name}: ${connection.tools.length} 个工具`)
      const { ended } = connection
      void ended.then(() => signal.aborted || this.#fail(connection!.lossReason))
      return { ok: true }
    } catch (error) {
      await connection?.close()
      if (signal.aborted) return asFailure(signal.reason)
      if (error instanceof OAuthAuthorizationError) this.#report({ state: 'needs-auth' })
      else this.#fail(errorText(error))
      return asFailure(error)
    }
  }

  #fail(error: string): void {
    console.warn(`[MCP] 连接 ${this.config.name} 失败: ${error}`)
    this.connection = undefined
    this.#failedAt = performance.now()
    this.#report({ state: 'failed', error, toolCount: 0 })
  }

  #report(status: Omit<McpServerStatus, 'serverName'>): void {
    this.status = { serverName: this.config.name, usesSignIn: this.#usesSignIn, ...status }
    this.#onStatusChange()
  }
}

/** Another value here takes another connection. Rules and `autoApprove` are read at each call. */
function connectionKey({ type, command, args, url }: MCPServerConfig): string {
  return JSON.stringify([type, command, args, url])
}
