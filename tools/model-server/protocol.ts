/** What the server needs to know of a protocol. */
import type { Frame, FullAnswer } from './answer.ts'
import type { Failure, RecordedRequest, RequestBody, ServerOptions } from './script.ts'

export interface ProtocolRules {
  /** The key that the request shows, if it shows one. */
  keyOf(request: RecordedRequest): string | undefined
  /** The text with which the real service answers 400 to this request, if it does. */
  findRefusal(request: RecordedRequest, options: ServerOptions): string | Failure | undefined
  wholeBody(answer: FullAnswer): object
  frames(answer: FullAnswer, request: RequestBody): Iterable<Frame>
  errorFrame(status: number, message: string): Frame
}
