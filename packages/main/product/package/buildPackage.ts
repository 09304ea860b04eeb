/** Turns a product into one folder from which somebody could build a first unit. It runs in one go, so two never overlap. */
import { basename, join } from 'node:path'
import { type FailedCall, toolError } from '@larkspan/core/agent/toolError.ts'
import { renderWiringSvg } from '@larkspan/core/circuit/renderWiringSvg.ts'
import { PACKAGE_MANIFEST, type PackageManifest } from '@larkspan/core/product/hardwarePackage.ts'
import { type Product, parseProduct } from '@larkspan/core/product/Product.ts'
import { errorText } from '@larkspan/core/result.ts'
import { oneLine } from '@larkspan/core/text/oneLine.ts'
import { statOf, textWithin } from '@larkspan/system/lookAround.ts'
import type { ToolArgs } from '../../base/tools/toolContext.ts'
import { FRESH_WITHIN_MS, newestFirmwareSourceMtime } from '../firmwareFiles.ts'
import { asStoredJson, readProductFile } from '../productFiles.ts'
import { computePackageDigest } from './computePackageDigest.ts'
import { PackageFolder } from './PackageFolder.ts'
import { bomDocument, evidenceDocument, readmeDocument, requirementsDocument } from './packageDocuments.ts'
import { artifactNames, sourceFiles } from './packageSources.ts'

const PARTS_NAMED = 6

/** Answers what the model reads, and never throws. `beforeChange` hears of each file before it is written or removed. */
export function buildPackage(
  root: string,
  { note }: ToolArgs,
  beforeChange: (path: string) => void,
): string | FailedCall {
  try {
    const product = parseProduct((file) => readProductFile(root, file))
    if (product.spec.criteria.length === 0)
      return toolError('spec.json 里还没有验收条件——空包没有意义。先 propose_criteria 并让用户确认。')
    if (product.bom.length === 0) return toolError('bom.json 里还没有选型——空包没有意义。先 propose_bom。')
    return describe(fill(new PackageFolder(root, beforeChange), product, oneLine(note, 500)))
  } catch (error) {
    return toolError(`生成产品包失败：${errorText(error)}。hardware-package/ 可能不完整，请修复后重新生成。`)
  }
}

function fill(folder: PackageFolder, product: Product, remark: string): PackageManifest {
  const { root, written, notes, skipped } = folder
  const name = basename(root)
  const digest = computePackageDigest(root)
  folder.clear()

  folder.write('requirements.md', requirementsDocument(name, product))
  folder.write('bom.csv', bomDocument(product))
  folder.write('evidence.md', evidenceDocument(product))
  const sources = sourceFiles(root, (path, error) => folder.skip(`${path}/`, `读取失败：${errorText(error)}`))
  for (const file of sources) folder.copy(file)
  addCircuit(folder, name)
  addArtifacts(folder)
  folder.write('README.md', readmeDocument(product, { ...digest, name, remark, written, notes }))

  const manifest = {
    generatedAt: new Date().toISOString(),
    ...digest,
    files: written.toSorted(),
    ...(notes.length > 0 && { notes }),
    ...(skipped.length > 0 && { skipped }),
  }
  folder.write(PACKAGE_MANIFEST, asStoredJson(manifest))
  return manifest
}

function addCircuit(folder: PackageFolder, title: string): void {
  const text = textWithin(folder.root, join(folder.root, 'diagram.json'))?.trim()
  if (!text) return void folder.notes.push('没有 diagram.json，包里不含电路与接线图')
  folder.copy('diagram.json')
  const drawing = renderWiringSvg(text, { title })
  if (!drawing.ok) return void folder.skip('wiring.svg', drawing.error)
  folder.write('wiring.svg', drawing.svg)

  const { unconnected } = drawing.stats
  const named = unconnected.slice(0, PARTS_NAMED).join('、') + (unconnected.length > PARTS_NAMED ? ' …' : '')
  if (unconnected.length > 0) folder.notes.push(`有 ${unconnected.length} 个元件没有接线：${named}`)
}

function addArtifacts(folder: PackageFolder): void {
  const { root, notes } = folder
  const names = artifactNames(root)
  if (!names) return void notes.push('还没有 build/ 目录——先编译一次再生成，包里才会带可烧录固件')
  if (names.length === 0)
    return void notes.push('build/ 里没有可烧录固件（.hex/.bin/.uf2/.ihx）——先编译一次再生成，包里才会带固件')

  const editedAt = newestFirmwareSourceMtime(root)
  const builtAt = (name: string) => statOf(join(root, 'build', name))?.mtimeMs || Infinity
  const stale = names.filter((name) => editedAt - builtAt(name) > FRESH_WITHIN_MS)
  for (const name of names) {
    if (stale.includes(name)) folder.skip(`artifacts/${name}`, '固件源码比它新，先重新编译一次')
    else folder.copy(`build/${name}`, `artifacts/${name}`)
  }
  if (stale.length > 0)
    notes.push(
      `build/ 里有 ${stale.length} 个产物比固件源码旧（改完还没重新编译），没有打进包——先编译一次再生成`,
    )
  if (!folder.written.some((file) => file.startsWith('artifacts/')))
    notes.push(`有 ${names.length} 个编译产物但都没能打进包（见跳过清单，${names.length} 个）`)
}

function describe({ files, skipped, notes, inputsHash, sourcesHash }: PackageManifest): string {
  return [
    `已生成产品包 hardware-package/：${files.length + 1} 个文件`,
    skipped ? `（${skipped.length} 个跳过：${skipped.join('；')}）` : '',
    notes ? `\n注意：${notes.join('；')}` : '',
    `。\n输入哈希 ${inputsHash} · 源哈希 ${sourcesHash} —— 之后改了 bom.json / spec.md / 固件 / 电路 / 结构，看板会把包标为"已过期"。`,
  ].join('')
}
