import { join } from 'node:path'
import {
  isPackageStale,
  PACKAGE_FOLDER,
  PACKAGE_MANIFEST,
  type PackageDigest,
} from '@larkspan/core/product/hardwarePackage.ts'
import { inputsFingerprint } from '@larkspan/core/product/inputsFingerprint.ts'
import { PRODUCT_FILES } from '@larkspan/core/product/Product.ts'
import { isFile, statOf } from '@larkspan/system/lookAround.ts'
import { staysWithin } from '@larkspan/system/pathGuard.ts'
import { readBoardDefaults } from '../../workspace/project/boardDefaults.ts'
import { contentHash } from '../../workspace/project/contentHash.ts'
import { readProductFile } from '../productFiles.ts'
import { artifactNames, sourceFiles } from './packageSources.ts'

/** Changes with everything that a package is made from. Throws when one of the product's files cannot be read. */
export function computePackageDigest(root: string): PackageDigest {
  return {
    inputsHash: inputsFingerprint(PRODUCT_FILES.map((file) => readProductFile(root, file))),
    sourcesHash: sourcesHash(root, contentHash),
    board: readBoardDefaults(root).defaultFqbn ?? '',
  }
}

/** Whether the project has changed since its package was built. What cannot be read tells nothing. */
export function hasStalePackage(root: string): boolean {
  try {
    const manifest = readProductFile(root, `${PACKAGE_FOLDER}/${PACKAGE_MANIFEST}`)
    const digest = { ...computePackageDigest(root), timedSourcesHash: timedSourcesHash(root) }
    return isPackageStale(manifest, digest)
  } catch {
    return false
  }
}

/** As manifests had it before it went by the content of firmware and design, too. */
export const timedSourcesHash = (root: string): string => sourcesHash(root, () => undefined)

function sourcesHash(root: string, hashSource: typeof contentHash): string {
  const diagram = join(root, 'diagram.json')
  const others = [
    ...(isFile(diagram) && staysWithin(root, diagram) ? ['diagram.json'] : []),
    ...(artifactNames(root) ?? []).map((name) => `build/${name}`),
  ]
  function keyOf(file: string, hash?: string) {
    const stat = statOf(join(root, file))
    return stat ? `${file}:${stat.size}:${hash ?? Math.round(stat.mtimeMs)}` : `${file}:?:?`
  }
  const keys = [
    ...others.map((file) => keyOf(file, contentHash(root, file))),
    ...sourceFiles(root).map((file) => keyOf(file, hashSource(root, file))),
  ]
  return inputsFingerprint(keys.sort())
}
