/** The newest release, as the feed tells it. Nothing of it is believed before its signature is. Failures are thrown. */

import { verify } from 'node:crypto'
import { anything, expecting, fields, orElse, text } from '@larkspan/core/json/checks.ts'
import { isRecord } from '@larkspan/core/json/isRecord.ts'
import { errorText } from '@larkspan/core/result.ts'
import { say } from '../../base/say.ts'

const TIMEOUT_MS = 30_000
const MAX_NOTES = 6_000

export interface Release {
  version: string
  notes?: string
  url: string
  sha256: string
}

const version = expecting<string>('a version such as 1.2.3', (value) => /^\d+\.\d+\.\d+$/.test(String(value)))
const readSigned = orElse(fields({ manifest: text, signature: text }), undefined)
const readManifest = fields({ version, notes: anything, url: text, sha256: text })

export async function readFeed(address: string, publicKey: string, signal: AbortSignal): Promise<Release> {
  const response = await fetch(address, {
    signal: AbortSignal.any([signal, AbortSignal.timeout(TIMEOUT_MS)]),
  }).catch((error) => {
    throw new Error(say('update.unreachable', { error: errorText(error) }), { cause: error })
  })
  const signed = readSigned(await response.json().catch(() => undefined))
  if (!response.ok) throw new Error(say('update.feedStatus', { status: response.status }))
  if (
    !signed ||
    !verify(null, Buffer.from(signed.manifest), publicKey, Buffer.from(signed.signature, 'base64'))
  )
    throw new Error(say('update.badSignature'))
  const { notes, url, ...release } = readManifest(JSON.parse(signed.manifest))
  return { ...release, notes: normalizeReleaseNotes(notes), url: new URL(url, address).href }
}

/** A text, a record that holds one, or a list of which the last counts. */
function normalizeReleaseNotes(notes: unknown): string | undefined {
  const last: unknown = Array.isArray(notes) ? notes.at(-1) : notes
  const note = (isRecord(last) ? [last.note, last.notes] : [last])
    .find((value) => typeof value === 'string')
    ?.trim()
  return note && note.length > MAX_NOTES ? `${note.slice(0, MAX_NOTES).trimEnd()}…` : note || undefined
}
