import type { Fields } from '@larkspan/core/json/jsonFields.ts'

/** How requests and answers are written for one running backend. */
export interface LineProtocol {
  /** Rejects with a message for the caller. */
  request(method: string, params: Fields, timeoutMs: number): Promise<unknown>
  /** Whether it answers a request that waits. */
  receive(message: Fields): boolean
  /** The backend has ended. */
  failAll(reason: string): void
}
