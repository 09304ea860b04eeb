/** Reading JSON that another program wrote: a field that is missing or of another kind reads as empty. */
import { isRecord } from './isRecord.ts'

export type Fields = Record<string, unknown>

/** The document in a text, or nothing when the text is no JSON. Windows programs like to begin one with a mark. */
export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text.replace(/^\uFEFF/, ''))
  } catch {
    return undefined
  }
}

export const fieldsOf = (value: unknown): Fields => (isRecord(value) ? value : {})

export const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])

/** The list that a document either is or holds under a key. */
export const listIn = (document: unknown, key: string): unknown[] =>
  listOf(isRecord(document) ? document[key] : document)

/** The first candidate that is a text and not empty. */
export const firstText = (...candidates: unknown[]): string =>
  candidates.find((candidate): candidate is string => typeof candidate === 'string' && candidate !== '') ?? ''
