/** The body of a response as text. Throws, in words for the model, for what is no text or is too much of it. */
import { createRequire } from 'node:module'
import { agentText } from '@larkspan/core/i18n/agentTexts.ts'

const MIB = 1024 * 1024
const MAX_FETCH_MIB = 5
const NUL_SNIFF_BYTES = 8192
const HTML_SNIFF_BYTES = 512
const CONTENT_TYPES_OK = /^(?:text\/(?:html|xhtml|plain|markdown|xml)|application\/(?:xhtml\+xml|xml))/

export async function readPage(response: Response): Promise<{ text: string; isHtml: boolean }> {
  const type = response.headers.get('content-type')?.toLowerCase() ?? ''
  if (type && !CONTENT_TYPES_OK.test(type)) throw new Error(agentText('web.page.notText', { type }))
  const bytes = await readBodyCapped(response)
  if (!type && bytes.subarray(0, NUL_SNIFF_BYTES).includes(0)) throw new Error(agentText('web.page.binary'))
  const isHtml = type ? type.includes('html') : /^<|<html/i.test(bytes.toString('utf8', 0, HTML_SNIFF_BYTES))
  const decoder =
    decoderFor(/charset=["']?([^;\s"']+)/.exec(type)?.[1]) ??
    decoderFor(isHtml ? encodingNamedIn(bytes) : undefined) ??
    new TextDecoder()
  return { text: decoder.decode(bytes), isHtml }
}

/** Lets go of a body that nobody will read, and so of its connection. */
export function discardBody({ body }: Response): void {
  body?.cancel().catch(() => {}) // it was read to its end, or has failed by itself
}

async function readBodyCapped({ headers, body }: Response): Promise<Buffer> {
  const declaredMib = Number(headers.get('content-length')) / MIB
  const max = MAX_FETCH_MIB
  if (declaredMib > max)
    throw new Error(agentText('web.page.declaredTooLarge', { size: Math.round(declaredMib), max }))
  const chunks: Uint8Array[] = []
  let size = 0
  for await (const chunk of body ?? []) {
    size += chunk.length
    if (size > max * MIB) throw new Error(agentText('web.page.tooLarge', { max }))
    chunks.push(chunk)
  }
  return Buffer.concat(chunks)
}

/** Many Chinese pages name their encoding only in a `<meta>`. */
function encodingNamedIn(html: Uint8Array): string {
  const sniff = createRequire(import.meta.url)('html-encoding-sniffer')
  return sniff(html, { defaultEncoding: 'UTF-8' })
}

function decoderFor(label: string | undefined) {
  try {
    return label === undefined ? undefined : new TextDecoder(label)
  } catch {
    return undefined // a label that no standard knows
  }
}
