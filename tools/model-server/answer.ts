/** A scripted answer with everything filled in, ready to be written in either protocol. */
import { randomBytes } from 'node:crypto'
import type { Answer, RequestBody, Usage, Wire } from './script.ts'

const PIECE = /.{1,7}/gsu

export interface FullAnswer {
  model: string
  reasoning: string[]
  text: string[]
  calls: { id: string; name: string; argumentPieces: string[] }[]
  finish: NonNullable<Answer['finish']>
  usage: Required<Usage>
  wire: Wire
}

/** One server-sent event. */
export interface Frame {
  event?: string
  data: object | '[DONE]'
  /** Carries a piece of reasoning, text or arguments. */
  isPiece?: boolean
}

export function fillAnswer(answer: Answer, request: RequestBody): FullAnswer {
  const { say = '', think = '', calls = [], wire = {} } = answer
  return {
    model: request.model ?? 'scripted',
    reasoning: inPieces(think),
    text: typeof say === 'string' ? inPieces(say) : say,
    calls: calls.map(({ id, name, raw, args = {} }) => ({
      id: id ?? `call_${randomBytes(6).toString('hex')}`,
      name,
      argumentPieces: inPieces(raw ?? JSON.stringify(args)),
    })),
    finish: answer.finish ?? (calls.length > 0 ? 'tool_calls' : 'stop'),
    usage: {
      cached: 0,
      written: 0,
      ...(answer.usage ?? { input: countPromptTokens(request), output: countTokens([say, think, calls]) }),
    },
    wire,
  }
}

export function countPromptTokens({ system, messages, tools }: RequestBody): number {
  return countTokens([system, messages, tools])
}

const countTokens = (value: unknown) => Math.ceil(Buffer.byteLength(JSON.stringify(value)) / 4)

const inPieces = (text: string): string[] => text.match(PIECE) ?? []
