/** Evidence in the agent's words. Only such an entry can cover a criterion; the program's own never do. */
import { listOf } from '@larkspan/core/json/jsonFields.ts'
import {
  EVIDENCE_FILE,
  type EvidenceEntry,
  evidenceMeter,
  parseEvidence,
  STAGE_IDS,
} from '@larkspan/core/product/evidence.ts'
import { computeStages, pickFocusStage } from '@larkspan/core/product/stages.ts'
import { oneLine } from '@larkspan/core/text/oneLine.ts'
import type { ProjectInfo } from '@larkspan/core/types/project.ts'
import type { ToolArgs } from '../../base/tools/toolContext.ts'
import { appendEvidence } from '../productFiles.ts'
import { readProduct } from '../readProduct.ts'
import { readOrRefuse } from './Proposal.ts'

export const RESULTS = ['pass', 'fail', 'inconclusive'] as const
const IDS_NAMED = 8

/** Appends one entry and answers what the model reads. A refusal is thrown. */
export function recordClaim(project: ProjectInfo, args: ToolArgs): string {
  const claim = oneLine(args.claim) || oneLine(args.reason)
  if (!claim) throw new Error('claim 不能为空（一句话写清这条证据证明了什么）。')
  const earlier = parseEvidence(readOrRefuse(project.path, EVIDENCE_FILE, '为避免写出重复 id，本次未追加。'))
  const product = readProduct(project)

  const invalidates = oneLine(args.invalidates, 40) || undefined
  const earlierIds = earlier.flatMap(({ id }) => id || [])
  if (invalidates && !earlierIds.includes(invalidates))
    throw new Error(`找不到要作废的证据 ${invalidates}。现有 id：${nameAll(earlierIds.slice(-IDS_NAMED))}。`)
  const result = invalidates ? undefined : RESULTS.find((known) => known === args.result)
  if (!invalidates && !result) throw new Error('result 必须是 pass / fail / inconclusive（作废记录除外）。')

  const covers = linesOf(args.covers, 24)
  const criterionIds = product.spec.criteria.map(({ id }) => id)
  const unknown = covers?.filter((id) => !criterionIds.includes(id)) ?? []
  if (unknown.length > 0)
    throw new Error(
      `covers 里的条件 id 不存在：${nameAll(unknown)}。spec.json 现有条件：${nameAll(criterionIds)}。`,
    )
  if (invalidates && covers) throw new Error('作废记录不要带 covers —— 作废只针对旧证据本身。')
  const limits = linesOf(args.does_not_cover, 60)
  if (result === 'pass' && covers && !limits) {
    throw new Error(
      'result=pass 且 covers 非空时必须写 does_not_cover（这条证据没有证明到什么）。例如：["实物硬件行为", "未建模的外设"]。',
    )
  }

  const asked = oneLine(args.stage, 20).toLowerCase()
  const stage = pickFocusStage(computeStages(product), asked)
  if (asked && asked !== stage)
    throw new Error(`stage 必须是 ${STAGE_IDS.join(' / ')} 之一（不要用 L0–L5）。`)

  const entry: EvidenceEntry = { stage, invalidates, claim, result, covers, does_not_cover: limits, by: 'ai' }
  const id = appendEvidence(project.path, entry)
  const { hit, total } = evidenceMeter(product.spec, [...earlier, entry])
  return `已追加证据 ${id}（${stage} · ${result ?? '作废'}）：${claim}\n覆盖 ${hit}/${total} 条验收条件。`
}

const nameAll = (ids: string[]) => ids.join('、') || '（空）'

/** Nothing in place of an empty list. */
function linesOf(value: unknown, maxLength: number): string[] | undefined {
  const lines = listOf(value).flatMap((item) => oneLine(item, maxLength) || [])
  return lines.length > 0 ? lines : undefined
}
