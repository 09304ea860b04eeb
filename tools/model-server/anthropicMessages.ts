/** Anthropic's Messages protocol: how an answer is written, and what the service refuses. */
import { createHash } from 'node:crypto'
import { countPromptTokens, type Frame, type FullAnswer } from './answer.ts'
import type { ProtocolRules } from './protocol.ts'
import type { RequestBody, ServerOptions, WireBlock, WireMessage } from './script.ts'

const STOP_REASONS: Record<string, string> = {
  stop: 'end_turn',
  length: 'max_tokens',
  tool_calls: 'tool_use',
}
const ERROR_TYPES: Record<number, string> = {
  400: 'invalid_request_error',
  401: 'authentication_error',
  429: 'rate_limit_error',
  529: 'overloaded_error',
}

export const anthropicMessages: ProtocolRules = {
  keyOf: ({ headers }) => headers['x-api-key']?.toString() ?? headers.authorization?.replace(/^Bearer /, ''),

  findRefusal({ headers, body }, options) {
    if (!headers['anthropic-version']) return 'anthropic-version: header is required'
    if (body.system && blocksOf(body.system).some(isBlankText))
      return 'system: text content blocks must be non-empty'
    if (body.tools?.some((tool) => !tool.input_schema)) return 'tools: input_schema: Field required'
    const badTool = body.tools?.findIndex(({ name = '' }) => !/^[\w-]{1,128}$/.test(name)) ?? -1
    if (badTool >= 0)
      return `tools.${badTool}.custom.name: String should match pattern '^[a-zA-Z0-9_-]{1,128}$'`
    return findBadMessage(body.messages) ?? findUnpairedCall(body.messages) ?? findPassedLimit(body, options)
  },

  wholeBody(answer) {
    const thinking = answer.reasoning.join('')
    const text = answer.text.join('')
    const content = [
      ...(thinking ? [{ type: 'thinking', thinking, signature: sign(thinking) }] : []),
      ...(text ? [{ type: 'text', text }] : []),
      ...answer.calls.map(({ id, name, argumentPieces }) => ({
        type: 'tool_use',
        id,
        name,
        input: JSON.parse(argumentPieces.join('')),
      })),
    ]
    return {
      ...envelope(answer, answer.usage.output),
      content,
      stop_reason: STOP_REASONS[answer.finish] ?? answer.finish,
    }
  },

  *frames(answer) {
    yield event('message_start', { message: { ...envelope(answer, 1), content: [], stop_reason: null } })
    for (const [index, { start, pieces, toDelta, last }] of streamedBlocks(answer).entries()) {
      yield event('content_block_start', { index, content_block: start })
      for (const piece of pieces)
        yield { ...event('content_block_delta', { index, delta: toDelta(piece) }), isPiece: true }
      if (last) yield event('content_block_delta', { index, delta: last })
      yield event('content_block_stop', { index })
    }
    yield event('message_delta', {
      delta: { stop_reason: STOP_REASONS[answer.finish] ?? answer.finish, stop_sequence: null },
      usage: { output_tokens: answer.usage.output },
    })
    if (!answer.wire.noEndMarker) yield event('message_stop', {})
  },

  errorFrame: (status, message) =>
    event('error', { error: { type: ERROR_TYPES[status] ?? 'api_error', message } }),
}

interface StreamedBlock {
  start: object
  pieces: string[]
  toDelta(piece: string): object
  last?: object
}

function streamedBlocks({ reasoning, text, calls }: FullAnswer): StreamedBlock[] {
  const thinkingBlock: StreamedBlock = {
    start: { type: 'thinking', thinking: '', signature: '' },
    pieces: reasoning,
    toDelta: (thinking) => ({ type: 'thinking_delta', thinking }),
    last: { type: 'signature_delta', signature: sign(reasoning.join('')) },
  }
  const textBlock: StreamedBlock = {
    start: { type: 'text', text: '' },
    pieces: text,
    toDelta: (piece) => ({ type: 'text_delta', text: piece }),
  }
  const callBlocks = calls.map<StreamedBlock>(({ id, name, argumentPieces }) => ({
    start: { type: 'tool_use', id, name, input: {} },
    // For a call without arguments the service sends one empty piece, not "{}".
    pieces: argumentPieces.join('') === '{}' ? [''] : argumentPieces,
    toDelta: (piece) => ({ type: 'input_json_delta', partial_json: piece }),
  }))
  return [...[thinkingBlock, textBlock].filter(({ pieces }) => pieces.length > 0), ...callBlocks]
}

function event(type: string, fields: object): Frame {
  return { event: type, data: { type, ...fields } }
}

function envelope({ model, usage }: FullAnswer, outputTokens: number) {
  const counts = {
    input_tokens: usage.input - usage.cached - usage.written,
    output_tokens: outputTokens,
    cache_read_input_tokens: usage.cached,
    cache_creation_input_tokens: usage.written,
  }
  return { id: 'msg_scripted', type: 'message', role: 'assistant', model, usage: counts }
}

function findBadMessage(messages: WireMessage[]): string | undefined {
  for (const [index, { role, content, ...others }] of messages.entries()) {
    const blocks = blocksOf(content)
    const mayBeEmpty = role === 'assistant' && index === messages.length - 1
    const [unknownKey] = Object.keys(others)
    if (unknownKey) return `messages.${index}.${unknownKey}: Extra inputs are not permitted`
    if (role !== 'user' && role !== 'assistant')
      return `messages.${index}.role: Input should be 'user' or 'assistant'`
    if (!mayBeEmpty && (blocks.length === 0 || blocks.some(isBlankText)))
      return `messages.${index}: all messages must have non-empty content except for the optional final assistant message`
    if (blocks.some((block) => block.type === 'thinking' && block.signature !== sign(block.thinking ?? '')))
      return `messages.${index}: Invalid \`signature\` in \`thinking\` block`
  }
  return undefined
}

function findUnpairedCall(messages: WireMessage[]): string | undefined {
  const usedIds = new Set<string>()
  let openIds: string[] = []
  for (const [index, { content }] of messages.entries()) {
    const blocks = blocksOf(content)
    const answered = blocks.filter(({ type }) => type === 'tool_result').map((block) => block.tool_use_id)
    if (openIds.some((id) => !answered.includes(id))) break
    if (answered.length > openIds.length)
      return `messages.${index}: unexpected \`tool_use_id\` found in \`tool_result\` blocks`
    openIds = blocks.filter(({ type }) => type === 'tool_use').map((block) => block.id ?? '')
    for (const id of openIds) {
      if (!/^[\w-]+$/.test(id)) return `messages.${index}: tool_use.id: String should match pattern`
      if (usedIds.has(id)) return `messages.${index}: \`tool_use\` ids must be unique`
      usedIds.add(id)
    }
  }
  if (openIds.length === 0) return undefined
  return `\`tool_use\` ids were found without \`tool_result\` blocks immediately after: ${openIds}`
}

function findPassedLimit(body: RequestBody, options: ServerOptions): string | undefined {
  const { contextWindow = Infinity, maxOutput = Infinity } = options
  const output = body.max_tokens
  if (output === undefined) return 'max_tokens: Field required'
  if (output > maxOutput)
    return `max_tokens: ${output} > ${maxOutput}, which is the maximum allowed number of output tokens for ${body.model}`
  const input = countPromptTokens(body)
  if (input > contextWindow) return `prompt is too long: ${input} tokens > ${contextWindow} maximum`
  if (input + output <= contextWindow) return undefined
  return `input length and \`max_tokens\` exceed context limit: ${input} + ${output} > ${contextWindow}`
}

function blocksOf(content: WireMessage['content']): WireBlock[] {
  return typeof content === 'string' ? [{ type: 'text', text: content }] : (content ?? [])
}

const isBlankText = (block: WireBlock) => block.type === 'text' && !block.text?.trim()

const sign = (thinking: string) => createHash('sha256').update(thinking).digest('base64')
