/** `diagram.json` kept whole, for editing: what an edit does not touch is written back as it was read. */
import type { Language } from '../i18n/lookup.ts'
import { tCircuit } from '../i18n/texts/circuitTexts.ts'
import { isRecord } from '../json/isRecord.ts'
import { type Fields, listOf } from '../json/jsonFields.ts'
import { errorText, type Result } from '../result.ts'

/** The file's top level, every key in its stored order. Single parts and wires are unchecked. */
export type DiagramDoc = Fields & { parts: unknown[]; connections: unknown[] }

/** Fails only for a text that is no JSON, no object, or has no list of parts. */
export function parseDiagramDoc(text: string, language?: Language): Result<{ doc: DiagramDoc }> {
  let raw: unknown
  try {
    raw = JSON.parse(text.replace(/^\uFEFF/, ''))
  } catch (error) {
    return { ok: false, error: tCircuit('diagram.notJson', language, { message: errorText(error) }) }
  }
  if (!isRecord(raw)) return { ok: false, error: tCircuit('diagram.notObject', language) }
  if (!Array.isArray(raw.parts)) return { ok: false, error: tCircuit('diagram.noParts', language) }
  return { ok: true, doc: { ...raw, parts: raw.parts, connections: listOf(raw.connections) } }
}
