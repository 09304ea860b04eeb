/** Sends an answer as server-sent events, as well or as badly as its script asks. */
import type { ServerResponse } from 'node:http'
import { setImmediate, setTimeout } from 'node:timers/promises'
import type { Frame } from './answer.ts'
import type { ProtocolRules } from './protocol.ts'
import type { Wire } from './script.ts'

export async function streamAnswer(
  response: ServerResponse,
  rules: ProtocolRules,
  frames: Iterable<Frame>,
  wire: Wire,
): Promise<void> {
  response.writeHead(200, { 'content-type': 'text/event-stream' }).flushHeaders()
  let piecesSent = 0
  let heldBack = ''
  // Whether a frame is the last is known only later, so its closing line feeds may have to wait for the next.
  const send = async (frame: Frame) => {
    const text = heldBack + frameText(frame, wire)
    heldBack = wire.noFinalLineFeed ? '\n\n' : ''
    await writePackets(response, heldBack ? text : `${text}\n\n`, wire.packetBytes)
  }

  for (const frame of frames) {
    if (response.destroyed) return
    if (piecesSent === wire.breakOff?.afterPieces) {
      const { how } = wire.breakOff
      if (typeof how === 'object') await send(rules.errorFrame(500, how.error))
      if (how === 'drop') response.destroy()
      if (how === 'close') response.end()
      return
    }
    await send(frame)
    if (frame.isPiece) piecesSent++
    if (frame.isPiece && wire.pauseMs) await setTimeout(wire.pauseMs)
  }
  if (!wire.holdOpen) response.end()
}

function frameText({ event, data }: Frame, wire: Wire): string {
  const payload = typeof data === 'string' ? data : JSON.stringify(data)
  const lines = [wire.junk, event && `event: ${event}`, `data:${wire.noBlankAfterData ? '' : ' '}${payload}`]
  return lines.filter(Boolean).join('\n')
}

async function writePackets(response: ServerResponse, text: string, packetBytes?: number): Promise<void> {
  const bytes = Buffer.from(text)
  const step = packetBytes ?? bytes.length
  for (let start = 0; start < bytes.length && !response.destroyed; start += step) {
    await new Promise((written) => response.write(bytes.subarray(start, start + step), written))
    // Lets a client in the same process read this packet before the next one joins it.
    await setImmediate()
  }
}
