import { join } from 'node:path'
import { circuitFingerprint } from '@larkspan/core/circuit/circuitFingerprint.ts'
import type { Fingerprints } from '@larkspan/core/product/evidence.ts'
import { textWithin } from '@larkspan/system/lookAround.ts'
import { firmwareFingerprint } from './firmwareFiles.ts'

/** What a claim made now is about, and what earlier ones are compared with. */
export const fingerprintsOf = (root: string): Fingerprints => ({
  firmwareFingerprint: firmwareFingerprint(root),
  circuitFingerprint: circuitFingerprint(textWithin(root, join(root, 'diagram.json')) ?? ''),
})
