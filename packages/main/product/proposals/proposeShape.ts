import { join } from 'node:path'
import { asNumber } from '@larkspan/core/json/coerce.ts'
import { fieldsOf, listOf, parseJson } from '@larkspan/core/json/jsonFields.ts'
import { parseShape, type ShapeView, shapeFiles, sizeOf } from '@larkspan/core/product/shape.ts'
import { oneLine } from '@larkspan/core/text/oneLine.ts'
import { isFile } from '@larkspan/system/lookAround.ts'
import { isHiddenFolder } from '../../workspace/project/scanProjectFiles.ts'
import { asStoredJson, safeRel } from '../productFiles.ts'
import { isGiven, type Proposal, readOrRefuse } from './Proposal.ts'

export const MAX_VIEWS = 12
const MAX_LENGTH = 100_000

/** Changes what is given in the shape's manifest, and keeps the rest. */
export const proposeShape: Proposal = (root, { unit, dims, model, mesh, views }, write) => {
  const oldText = readOrRefuse(root, 'design/shape.json', '为避免覆盖现有清单，本次未写入。')
  const stored = parseJson(oldText)
  if (oldText.trim() && stored === undefined)
    throw new Error('design/shape.json 存在但不是合法 JSON（可能被手改坏了）。请先修好它，或明确要整体覆盖。')

  const old = fieldsOf(stored)
  const text = asStoredJson({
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
  if (missing.length > 0)
    return `已写入 design/shape.json，但以下文件还不存在：${missing.join('、')}。造型阶段会显示"阻塞"——记得真的把模型/视图生成出来（或从清单里去掉）。`
  const written = `已写入 design/shape.json：${sizeOf(shape) ?? '无尺寸'} · 源码 ${shape.model ?? '无'} · 网格 ${shape.mesh ?? '**缺**'} · 视图 ${shape.views.length} 个（confirmed: false，等用户确认）。`
  return shape.mesh
    ? written
    : `${written}\n注意：没有 mesh，看板没有 3D 预览，造型阶段也不会算完成——把模型导出成 .stl（或由脚本生成三角面）再登记一次。`
}

/** The stage is judged by the project's listing, which leaves out folders such as `build`. */
const isListed = (root: string, file: string) =>
  isFile(join(root, file)) && !file.split('/').slice(0, -1).some(isHiddenFolder)

function checkDims(value: unknown) {
  const { w, h, d } = fieldsOf(value)
  const dims = { w: asNumber(w), h: asNumber(h), d: asNumber(d) }
  if (Object.values(dims).every((length) => length > 0 && length <= MAX_LENGTH)) return dims
  throw new Error('dims 需要 w/h/d 三个正数（毫米）。只给一两个的话先补齐，或干脆不传 dims。')
}

function checkPath(name: string, value: unknown, example: string): string {
  const path = safeRel(value)
  if (!path) throw new Error(`${name} 必须是项目内的相对路径（如 ${example}），不能是绝对路径或含 ..。`)
  return path
}

function checkViews(views: unknown[]): ShapeView[] {
  if (views.length > MAX_VIEWS) throw new Error(`视图最多 ${MAX_VIEWS} 个。`)
  return views.map(fieldsOf).map((view, index) => {
    const file = safeRel(view.file)
    if (!file)
      throw new Error(`第 ${index + 1} 个视图的 file 必须是项目内相对路径（如 design/views/iso.png）。`)
    return { kind: oneLine(view.kind, 16) || 'view', file, label: oneLine(view.label, 40) || undefined }
  })
}
