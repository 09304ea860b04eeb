/** All that a product's files say. It has no other state, so the board, the prompt and the tools always agree. */
import type { ProjectFileEntry } from '../types/project.ts'
import { EVIDENCE_FILE, type EvidenceEntry, type Fingerprints, parseEvidence } from './evidence.ts'
import { type BomItem, type ProductConstraints, parseBom, parseConstraints } from './hardware.ts'
import { PACKAGE_FOLDER, PACKAGE_MANIFEST } from './hardwarePackage.ts'
import { type ProductShape, parseShape } from './shape.ts'
import { type ProductSpec, parseSpec } from './spec.ts'

/** Their order is part of every package's input hash. */
export const PRODUCT_FILES = [
  'spec.md',
  'spec.json',
  'bom.json',
  'constraints.json',
  EVIDENCE_FILE,
  'design/shape.json',
] as const

export type ProductFile = (typeof PRODUCT_FILES)[number]

export interface Product extends Fingerprints {
  spec: ProductSpec
  shape: ProductShape
  bom: BomItem[]
  constraints: ProductConstraints
  /** In the file's order, with what was withdrawn. */
  evidence: EvidenceEntry[]
  /** The project's listing: relative paths with forward slashes. */
  files: string[]
  /** Those below `firmware/`, by path. */
  softwareFiles: { path: string; size: number }[]
  /** Of the hardware package; its hidden files are not counted. */
  packageFileCount: number
  hasManifest: boolean
  /** A source has changed since the firmware in `build` was made. */
  isBuildOld: boolean
}

export function parseProduct(
  textOf: (file: ProductFile) => string,
  listing: ProjectFileEntry[] = [],
  { isBuildOld = false, firmwareFingerprint, circuitFingerprint }: Partial<Product> = {},
): Product {
  const entries = listing
    .filter(({ isDir }) => !isDir)
    .map(({ relativePath, size }) => ({ path: relativePath.replaceAll('\\', '/'), size }))
  const files = entries.map(({ path }) => path)
  const packageFiles = files.filter((path) => path.startsWith(`${PACKAGE_FOLDER}/`))
  return {
    spec: parseSpec(textOf('spec.md'), textOf('spec.json')),
    shape: parseShape(textOf('design/shape.json')),
    bom: parseBom(textOf('bom.json')),
    constraints: parseConstraints(textOf('constraints.json')),
    evidence: parseEvidence(textOf(EVIDENCE_FILE)),
    files,
    softwareFiles: entries
      .filter(({ path }) => path.startsWith('firmware/'))
      .sort((one, other) => one.path.localeCompare(other.path)),
    packageFileCount: packageFiles.filter((path) => !path.startsWith(`${PACKAGE_FOLDER}/.`)).length,
    hasManifest: packageFiles.includes(`${PACKAGE_FOLDER}/${PACKAGE_MANIFEST}`),
    isBuildOld,
    firmwareFingerprint,
    circuitFingerprint,
  }
}
