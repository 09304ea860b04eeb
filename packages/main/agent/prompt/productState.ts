/** Where the product stands, read from its files for every turn. */
import {
  evidenceMeter,
  evidenceStageOf,
  provenBefore,
  STAGE_IDS,
  standingEvidence,
} from '@larkspan/core/product/evidence.ts'
import { unsourcedParts } from '@larkspan/core/product/hardware.ts'
import type { Product } from '@larkspan/core/product/Product.ts'
import { hasShape, sizeOf } from '@larkspan/core/product/shape.ts'
import { computeStages, pickFocusStage } from '@larkspan/core/product/stages.ts'
import { clip } from '@larkspan/core/text/oneLine.ts'
import { hasStalePackage } from '../../product/package/computePackageDigest.ts'
import { readProduct } from '../../product/readProduct.ts'
import type { PromptContext } from './PromptContext.ts'

const STAGE_LABELS = { idea: '创意', shape: '造型', hardware: '硬件', software: '软件', integration: '联调' }
const STATE_LABELS = { done: '完成', in_progress: '进行中', blocked: '阻塞', not_started: '未开始' }
const CRITERIA_NAMED = 10

export function productState({ project, productStage }: PromptContext): string {
  if (project?.projectType !== 'product') return ''
  const product = readProduct(project)
  const stages = computeStages(product)
  const focus = pickFocusStage(stages, productStage)
  const lines = [
    `五步进度：${STAGE_IDS.map((id) => `${STAGE_LABELS[id]} ${STATE_LABELS[stages[id].state]}`).join(' / ')}`,
    `焦点阶段：${STAGE_LABELS[focus]} —— ${clip(stages[focus].note, 60)}`,
    ...[criteriaLine, shapeLine, hardwareLine, softwareLine, simulationLine, evidenceLine].map((line) =>
      line(product),
    ),
    packageLine(product, project.path),
  ]
  return `## PRODUCT STATE（从磁盘算出来的当前状态；细节用 read_file 看原文，不要凭印象）\n- ${lines.join('\n- ')}\n\n`
}

const confirmation = ({ confirmed }: { confirmed: boolean }) => (confirmed ? '已确认' : '未确认')

function criteriaLine({ spec }: Product): string {
  const { length } = spec.criteria
  if (length === 0) return '验收条件：还没有'
  const named = spec.criteria
    .slice(0, CRITERIA_NAMED)
    .map(({ id, text, verify }) => `${id} ${clip(text, 40)}${verify === 'auto' ? '' : `[${verify}]`}`)
  const more = length > CRITERIA_NAMED ? ` …共 ${length} 条` : ''
  return `验收条件 ${length} 条（${confirmation(spec)}）：${named.join('；')}${more}`
}

function shapeLine({ shape }: Product): string {
  if (!hasShape(shape)) return '造型：还没有结构'
  const kinds = shape.views.map(({ kind }) => kind)
  return `造型：${sizeOf(shape) ?? '无尺寸'} · 模型 ${shape.model ?? '无'} · 视图 ${kinds.join('/') || '无视图'} · ${confirmation(shape)}`
}

function hardwareLine({ bom }: Product): string {
  if (bom.length === 0) return '硬件：还没有选型'
  const unsourced = unsourcedParts(bom).join('、')
  return `硬件：${bom.length} 个器件 · ${unsourced ? `缺来源 ${unsourced}` : '来源齐全'}`
}

function softwareLine({ softwareFiles, evidence, isBuildOld }: Product): string {
  const last = evidence.findLast((entry) => evidenceStageOf(entry) === 'software')
  const changed = isBuildOld ? '（之后源码或开发板改过，还没有重新编译）' : ''
  return `软件：${softwareFiles.length} 个固件文件 · ${last ? `${last.result || '?'} 编译证据${changed}` : '无编译证据'}`
}

function simulationLine({ evidence }: Product): string {
  const runs = evidence.filter(({ source }) => source === 'simulation')
  return runs.length > 0
    ? `联调：${runs.length} 条仿真证据（最近「${clip(runs.at(-1)?.claim, 40)}」）`
    : '联调：还没有仿真证据（用户在「仿真」面板跑通一次——1 秒以上且驱动了已接线元件——宿主会自动记一条）'
}

function evidenceLine(product: Product): string {
  const { spec, evidence } = product
  const recent = standingEvidence(evidence)
    .slice(-3)
    .map(
      ({ id, stage, result, claim }) => `${id || '?'} ${stage || '?'} ${result || '?'}「${clip(claim, 30)}」`,
    )
  if (recent.length === 0) return '证据：还没有'
  const { hit, total } = evidenceMeter(spec, evidence)
  const changes = provenBefore(evidence, product)
  const outdated = spec.criteria.flatMap(({ id }) => (changes.has(id) ? id : [])).join('、')
  const changed = outdated && `（${outdated} 证明之后固件或电路又改过，要重新验证）`
  return `证据：覆盖 ${hit}/${total} 条条件${changed} · 最近 ${recent.join('；')}`
}

function packageLine({ packageFileCount, hasManifest }: Product, root: string): string {
  if (packageFileCount === 0) return '产品包：还没生成'
  const stale = hasStalePackage(root) ? '，已过期：生成之后项目又改过，交付前要重新生成' : ''
  return `产品包：${packageFileCount} 个文件${hasManifest ? '（已登记清单）' : '（未登记清单）'}${stale}`
}
