/** Reading a product's files, which may be a stranger's, and adding to its evidence. */
import { appendFileSync, readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { EVIDENCE_FILE, type EvidenceEntry, nextEvidenceId } from '@larkspan/core/product/evidence.ts'
import { normalizeProjectPath } from '@larkspan/core/product/shape.ts'
import { decodeText } from '@larkspan/system/decodeText.ts'
import { validateWithin } from '@larkspan/system/pathGuard.ts'
import { say } from '../base/say.ts'
import { readDescriptor } from '../workspace/project/descriptor.ts'

const MB = 1024 * 1024
const MAX_FILE_MB = 50

export const isProductProject = (root: string): boolean =>
  root !== '' && readDescriptor(root)?.projectType === 'product'

/** A missing file is empty. Throws for one that leads out of the project, is no regular file, or is huge. */
export function readProductFile(root: string, relativePath: string): string {
  const path = validateWithin(root, join(root, relativePath))
  const stat = statSync(path, { throwIfNoEntry: false })
  if (!stat) return ''
  if (!stat.isFile()) throw new Error(say('file.notRegular', { path }))
  if (stat.size > MAX_FILE_MB * MB)
    throw new Error(say('file.tooLarge', { mb: Math.ceil(stat.size / MB), limitMb: MAX_FILE_MB }))
  return decodeText(readFileSync(path)).text
}

/** A path as the listing spells it; nothing for one that is empty, absolute or climbs. Links are not looked at. */
export function safeRel(value: unknown): string | undefined {
  const path = normalizeProjectPath(typeof value === 'string' ? value : '')
  return /^(\/|[a-z]:|$)/i.test(path) || path.split('/').includes('..') ? undefined : path
}

export const asStoredJson = (value: unknown): string => `${JSON.stringify(value, null, 2)}\n`

/** Gives the entry its id and time, appends it and answers the id. Nothing else in the file is touched. Throws. */
export function appendEvidence(root: string, entry: Omit<EvidenceEntry, 'id' | 'at'>): string {
  const before = readProductFile(root, EVIDENCE_FILE)
  const id = nextEvidenceId(before.split('\n'))
  const line = JSON.stringify({ id, at: new Date().toISOString(), ...entry })
  appendFileSync(join(root, EVIDENCE_FILE), `${before === '' || before.endsWith('\n') ? '' : '\n'}${line}\n`)
  return id
}
