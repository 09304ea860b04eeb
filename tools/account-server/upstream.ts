/** Passing a hosted model's call on to an OpenAI-compatible service. */
import type { ServerResponse } from 'node:http'
import { type Fields, fieldsOf, firstText, listOf, parseJson } from '@larkspan/core/json/jsonFields.ts'
import { Refusal } from './Refusal.ts'

export const CREDITS_PER_CALL = 1

export interface UpstreamOptions {
  /** The base address of the service. Without one no model answers. */
  upstream?: string
  upstreamKey?: string
  /** Asked for in place of whichever model the client names. */
  upstreamModel?: string
}

/** The upstream's events as they come, with the running total of the credits at the beginning and before the end. */
export async function relayStream(
  options: UpstreamOptions,
  call: Fields,
  response: ServerResponse,
): Promise<void> {
  const gone = new AbortController()
  response.on('close', () => gone.abort())
  const streaming = { stream: true, stream_options: { include_usage: true } }
  const { body } = await ask(options, call, streaming, gone.signal)
  const credits = (used: number) => `data: ${JSON.stringify({ credits: { used } })}\n\n`
  response.writeHead(200, { 'content-type': 'text/event-stream' }).write(credits(CREDITS_PER_CALL / 2))
  let unfinished = ''
  for await (const text of body?.pipeThrough(new TextDecoderStream()) ?? []) {
    const lines = (unfinished + text).split('\n')
    unfinished = lines.pop() ?? ''
    for (const line of lines)
      response.write(`${line.includes('data: [DONE]') ? credits(CREDITS_PER_CALL) : ''}${line}\n`)
  }
  response.end(unfinished)
}

export async function askOnce(options: UpstreamOptions, call: Fields): Promise<string> {
  const { choices } = fieldsOf(await (await ask(options, call, {})).json())
  return firstText(fieldsOf(fieldsOf(listOf(choices)[0]).message).content)
}

async function ask(
  options: UpstreamOptions,
  call: Fields,
  more: object,
  signal?: AbortSignal,
): Promise<Response> {
  const { upstream, upstreamKey = 'local', upstreamModel = call.model } = options
  if (!upstream) throw new Refusal(503, 'No model service stands behind this server')
  const tools = listOf(call.tools).map((tool) => ({ type: 'function', function: tool }))
  const answer = await fetch(`${upstream}/chat/completions`, {
    method: 'POST',
    headers: { 'content-type': 'application/json', authorization: `Bearer ${upstreamKey}` },
    body: JSON.stringify({
      model: upstreamModel,
      messages: call.messages,
      ...(tools.length > 0 && { tools }),
      ...more,
    }),
    signal,
  })
  if (answer.ok) return answer
  const text = await answer.text()
  throw new Refusal(answer.status, firstText(fieldsOf(fieldsOf(parseJson(text)).error).message, text))
}
