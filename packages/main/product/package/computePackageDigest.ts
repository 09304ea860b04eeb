import { hash } from 'node:crypto'
import { join } from 'node:path'
import type { PackageDigest } from '@larkspan/core/product/hardwarePackage.ts'
import { inputsFingerprint } from '@larkspan/core/product/inputsFingerprint.ts'
import { PRODUCT_FILES } from '@larkspan/core/product/Product.ts'
import { bytesOf, isFile, statOf } from '@larkspan/system/lookAround.ts'
import { staysWithin } from '@larkspan/system/pathGuard.ts'
import { readProductFile } from '../productFiles.ts'
import { artifactNames, sourceFiles } from './packageSources.ts'

const MAX_HASHED_BYTES = 8 * 1024 * 1024

/** Changes with everything that a package is made from. Throws when one of the product's files cannot be read. */
export function computePackageDigest(root: string): PackageDigest {
  const diagram = join(root, 'diagram.json')
  // These are often written anew with the same content. Sources may be large: their time stands for their content.
  const byContent = [
    ...(isFile(diagram) && staysWithin(root, diagram) ? ['diagram.json'] : []),
    ...(artifactNames(root) ?? []).map((name) => `build/${name}`),
  ]
  const keys = [
    ...byContent.map((file) => keyOf(root, file, bytesOf(join(root, file), MAX_HASHED_BYTES))),
    ...sourceFiles(root).map((file) => keyOf(root, file)),
  ]
  return {
    inputsHash: inputsFingerprint(PRODUCT_FILES.map((file) => readProductFile(root, file))),
    sourcesHash: inputsFingerprint(keys.sort()),
  }
}

function keyOf(root: string, file: string, content?: Buffer): string {
  const stat = statOf(join(root, file))
  if (!stat) return `${file}:?:?`
  return `${file}:${stat.size}:${content ? hash('sha1', content) : Math.round(stat.mtimeMs)}`
}
