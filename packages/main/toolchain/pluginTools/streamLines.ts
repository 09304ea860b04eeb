/** Sends the lines of a plugin's program to the page while it runs. */
import type { BuildName } from '@larkspan/core/types/build.ts'
import { sendToPage, sendToPluginChannel } from '../../base/events.ts'
import { inPieces } from '../../base/inPieces.ts'
import { bothEnds, OutputEnds } from '../arduino/compile/OutputEnds.ts'

export const BUILD_OUTPUT_CHANNEL = 'compile:onOutput'
const BATCH_MS = 30

export interface LineStream {
  /** One or more whole lines. */
  send(lines: string): void
  /** Standard error is for the output tab alone. */
  sendErrors(text: string): void
  end(ok: boolean): void
}

export const streamLines = (channel: string, build: BuildName): LineStream =>
  channel === BUILD_OUTPUT_CHANNEL ? toOutputTab(build) : toPlugin(channel, build)

/** In batches, for a compiler can write ten thousand lines a second, and of a very long output only both ends. */
function toOutputTab(build: BuildName): LineStream {
  const post = (line: string, type: 'stdout' | 'stderr' = 'stdout') =>
    line && sendToPage(BUILD_OUTPUT_CHANNEL, { type, line, ...build })
  const ends = new OutputEnds()
  let batch = ''
  let timer: NodeJS.Timeout | undefined

  function flush() {
    clearTimeout(timer)
    post(ends.take(batch))
    batch = ''
  }

  return {
    send(lines) {
      if (!batch) timer = setTimeout(flush, BATCH_MS)
      batch += lines
    },
    sendErrors(text) {
      flush()
      post(ends.takeLast())
      post(bothEnds(text), 'stderr')
    },
    end(ok) {
      flush()
      post(ends.takeLast())
      sendToPage(BUILD_OUTPUT_CHANNEL, { done: true, ok, ...build })
    },
  }
}

/** An event for each line, and none is lost: a page that falls behind gets them later. */
function toPlugin(channel: string, build: BuildName): LineStream {
  const waiting: string[] = []
  const send = inPieces(() => {
    const lines = waiting.shift()?.slice(0, -1).split('\n')
    return (
      lines &&
      sendToPluginChannel(
        channel,
        lines.map((line) => ({ type: 'stdout', line, ...build })),
      )
    )
  })
  return {
    send(lines) {
      waiting.push(lines)
      void send()
    },
    sendErrors() {},
    end(ok) {
      void send().then(() => sendToPluginChannel(channel, [{ done: true, ok, ...build }]))
    },
  }
}
