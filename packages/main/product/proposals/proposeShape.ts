import { join } from 'node:path'
import { asNumber } from '@larkspan/core/json/coerce.ts'
import { fieldsOf, listOf, parseJson } from '@larkspan/core/json/jsonFields.ts'
import { parseShape, type ShapeView, shapeFiles, sizeOf } from '@larkspan/core/product/shape.ts'
import { oneLine } from '@larkspan/core/text/oneLine.ts'
import { isFile } from '@larkspan/system/lookAround.ts'
import { say } from '../../base/say.ts'
import { isHiddenFolder } from '../../workspace/project/scanProjectFiles.ts'
import { asStoredJson, safeRel } from '../productFiles.ts'
import { isGiven, joinNames, type Proposal, readOrRefuse } from './Proposal.ts'

export const MAX_VIEWS = 12
const MAX_LENGTH = 100_000

/** Changes what is given in the shape's manifest, and keeps the rest. */
export const proposeShape: Proposal = (root, { unit, dims, model, mesh, views }, write) => {
  const oldText = readOrRefuse(root, 'design/shape.json', 'shape.listKept')
  const stored = parseJson(oldText)
  if (oldText.trim() && stored === undefined) throw new Error(say('shape.notJson'))

  const old = fieldsOf(stored)
  const text = asStoredJson({
    ...old,
    unit: oneLine(unit, 8) || old.unit || 'mm',
    dims: isGiven(dims) ? checkDims(dims) : (old.dims ?? null),
    model: isGiven(model) ? checkPath('model', model, 'design/case.scad') : (old.model ?? null),
    mesh: isGiven(mesh) ? checkPath('mesh', mesh, 'design/case.stl') : (old.mesh ?? null),
    views: isGiven(views) ? checkViews(listOf(views)) : listOf(old.views),
    confirmed: false,
  })
  write('design/shape.json', text)

  const shape = parseShape(text)
  const missing = shapeFiles(shape).filter((file) => !isListed(root, file))
  if (missing.length > 0) return say('shape.filesMissing', { files: joinNames(missing) })
  const written = say('shape.written', {
    size: sizeOf(shape) ?? say('shape.noSize'),
    model: shape.model ?? say('proposal.nothing'),
    mesh: shape.mesh ?? say('shape.missing'),
    views: shape.views.length,
  })
  return shape.mesh ? written : `${written}\n${say('shape.needsMesh')}`
}

/** The stage is judged by the project's listing, which leaves out folders such as `build`. */
const isListed = (root: string, file: string) =>
  isFile(join(root, file)) && !file.split('/').slice(0, -1).some(isHiddenFolder)

function checkDims(value: unknown) {
  const { w, h, d } = fieldsOf(value)
  const dims = { w: asNumber(w), h: asNumber(h), d: asNumber(d) }
  if (Object.values(dims).every((length) => length > 0 && length <= MAX_LENGTH)) return dims
  throw new Error(say('shape.badSize'))
}

function checkPath(name: string, value: unknown, example: string): string {
  const path = safeRel(value)
  if (!path) throw new Error(say('shape.badPath', { name, example }))
  return path
}

function checkViews(views: unknown[]): ShapeView[] {
  if (views.length > MAX_VIEWS) throw new Error(say('shape.tooManyViews', { max: MAX_VIEWS }))
  return views.map(fieldsOf).map((view, index) => {
    const file = safeRel(view.file)
    if (!file) throw new Error(say('shape.badView', { number: index + 1 }))
    return { kind: oneLine(view.kind, 16) || 'view', file, label: oneLine(view.label, 40) || undefined }
  })
}
