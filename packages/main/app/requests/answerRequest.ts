/** The edge at which the page's requests arrive: each is checked against its line of the table, then answered. */

import { type RequestChannel, readInput, type Table } from '@larkspan/core/channels/define.ts'
import { coreOnly, roreruzOZI, toolchainAPI } from '@larkspan/core/channels/index.ts'
import { errorText } from '@larkspan/core/result.ts'
import { handlers } from './handlers.ts'

export const requestLines = new Map<string, RequestChannel>()
for (const table of [roreruzOZI, toolchainAPI, coreOnly] as Table[]) {
  for (const line of Object.values(table).flatMap((namespace) => Object.values(namespace))) {
    if (line.kind === 'request') requestLines.set(line.channel, line)
  }
}

/** Rejects for an unknown channel, for a record that fails its check, and with whatever the handler throws. */
export async function answerRequest(channel: string, input: unknown): Promise<unknown> {
  try {
    return await answer(channel, input)
  } catch (error) {
    // Never the input: it may hold a key or a password.
    console.warn(`[Request] ${channel} failed:`, error instanceof TypeError ? error : errorText(error))
    throw error
  }
}

async function answer(channel: string, input: unknown): Promise<unknown> {
  const line = requestLines.get(channel)
  if (!line) throw new Error(`No handler for ${channel}`)
  const table = handlers[channel.split(':')[0] as keyof typeof handlers]
  const loaded = typeof table === 'function' ? await table() : table
  return (loaded as Record<string, (input: unknown) => unknown>)[channel]!(readInput(line, input))
}
