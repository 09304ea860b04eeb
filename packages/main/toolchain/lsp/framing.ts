/** Language-server messages on a byte stream: a `Content-Length` header, an empty line, the JSON. */

import { isRecord } from '@larkspan/core/json/isRecord.ts'
import { parseJson } from '@larkspan/core/json/jsonFields.ts'
import type { RpcMessage } from '@larkspan/core/types/lsp.ts'

const HEADER = 'Content-Length: '
const HEADER_END = '\r\n\r\n'

export const frame = (json: string): string => `${HEADER}${Buffer.byteLength(json)}${HEADER_END}${json}`

/** Answers the function to feed with chunks. Noise between messages, and a body that is no JSON, are skipped. */
export function readFrames(onMessage: (message: RpcMessage) => void): (chunk: Buffer) => void {
  let unread = Buffer.alloc(0)
  return (chunk) => {
    unread = Buffer.concat([unread, chunk])
    for (;;) {
      const start = unread.indexOf(HEADER)
      const headerEnd = start < 0 ? -1 : unread.indexOf(HEADER_END, start)
      if (headerEnd < 0) return
      const bodyStart = headerEnd + HEADER_END.length
      const length = Number(
        /^\d+/.exec(unread.toString('latin1', start + HEADER.length, headerEnd))?.[0] ?? 0,
      )
      if (unread.length < bodyStart + length) return
      const message = parseJson(unread.toString('utf8', bodyStart, bodyStart + length))
      unread = unread.subarray(bodyStart + length)
      if (isRecord(message)) onMessage(message)
    }
  }
}
