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
import { say } from '../../base/say.ts'
import type { ToolArgs } from '../../base/tools/toolContext.ts'
import { appendEvidence } from '../productFiles.ts'
import { readProduct } from '../readProduct.ts'
import { joinNames, readOrRefuse } from './Proposal.ts'

export const RESULTS = ['pass', 'fail', 'inconclusive'] as const
const IDS_NAMED = 8

/** Appends one entry and answers what the model reads. A refusal is thrown. */
export function recordClaim(project: ProjectInfo, args: ToolArgs): string {
  const claim = oneLine(args.claim) || oneLine(args.reason)
  if (!claim) throw new Error(say('claim.none'))
  const earlier = parseEvidence(readOrRefuse(project.path, EVIDENCE_FILE, 'claim.notAdded'))
  const product = readProduct(project)

  const invalidates = oneLine(args.invalidates, 40) || undefined
  const earlierIds = earlier.flatMap(({ id }) => id || [])
  if (invalidates && !earlierIds.includes(invalidates))
    throw new Error(
      say('claim.nothingToVoid', { id: invalidates, ids: nameAll(earlierIds.slice(-IDS_NAMED)) }),
    )
  const result = invalidates ? undefined : RESULTS.find((known) => known === args.result)
  if (!invalidates && !result) throw new Error(say('claim.badResult'))

  const covers = linesOf(args.covers)
  const criterionIds = product.spec.criteria.map(({ id }) => id)
  const unknown = covers?.filter((id) => !criterionIds.includes(id)) ?? []
  if (unknown.length > 0)
    throw new Error(say('claim.unknownCriteria', { unknown: nameAll(unknown), ids: nameAll(criterionIds) }))
  if (invalidates && covers) throw new Error(say('claim.voidCoversNothing'))
  const limits = linesOf(args.does_not_cover)
  if (result === 'pass' && covers && !limits) throw new Error(say('claim.noLimits'))

  const asked = oneLine(args.stage, 20).toLowerCase()
  const stage = pickFocusStage(computeStages(product), asked)
  if (asked && asked !== stage) throw new Error(say('claim.badStage', { stages: STAGE_IDS.join(' / ') }))

  const isOfFirmware = covers && (stage === 'software' || stage === 'integration')
  const entry: EvidenceEntry = {
    stage,
    invalidates,
    claim,
    result,
    covers,
    does_not_cover: limits,
    by: 'ai',
    fingerprint: (isOfFirmware && product.firmwareFingerprint) || undefined,
    circuit: (isOfFirmware && product.circuitFingerprint) || undefined,
  }
  const id = appendEvidence(project.path, entry)
  const { hit, total } = evidenceMeter(product.spec, [...earlier, entry])
  return say('claim.added', { id, stage, result: result ?? say('claim.void'), claim, hit, total })
}

const nameAll = (ids: string[]) => joinNames(ids) || say('claim.noIds')

/** Nothing in place of an empty list. */
function linesOf(value: unknown): string[] | undefined {
  const lines = listOf(value).flatMap((item) => oneLine(item) || [])
  return lines.length > 0 ? lines : undefined
}
