/** Sends the lines of a plugin's program to the page while it runs. */
import type { BuildName } from '@larkspan/core/types/build.ts'
import { sendToPluginChannel } from '../../base/events.ts'

export const BUILD_OUTPUT_CHANNEL = 'compile:onOutput'
const BATCH_MS = 30

export interface LineStream {
  send(line: string): void
  /** Standard error is for the output tab alone. */
  sendErrors(text: string): void
  end(ok: boolean): void
}

/** A plugin's own channel gets an event for each line. The output tab gets them in batches: a compiler can write ten thousand a second. */
export function streamLines(channel: string, build: BuildName): LineStream {
  const post = (line: string, type: 'stdout' | 'stderr' = 'stdout') =>
    sendToPluginChannel(channel, { type, line, ...build })
  let batch = ''
  let timer: NodeJS.Timeout | undefined

  function flush() {
    clearTimeout(timer)
    if (batch) post(batch)
    batch = ''
  }

  return {
    send(line) {
      if (channel !== BUILD_OUTPUT_CHANNEL) return post(line)
      if (!batch) timer = setTimeout(flush, BATCH_MS)
      batch += `${line}\n`
    },
    sendErrors(text) {
      flush()
      if (channel === BUILD_OUTPUT_CHANNEL) post(text, 'stderr')
    },
    end(ok) {
      flush()
      sendToPluginChannel(channel, { done: true, ok, ...build })
    },
  }
}
