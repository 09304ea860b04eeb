import { basename } from 'node:path'
import { type Fields, fieldsOf, firstText, listOf } from '@larkspan/core/json/jsonFields.ts'
import { coveredCriteria, parseEvidence } from '@larkspan/core/product/evidence.ts'
import {
  type AcceptanceCriterion,
  normalizeCriteria,
  parseSpec,
  serializeSpec,
} from '@larkspan/core/product/spec.ts'
import { oneLine } from '@larkspan/core/text/oneLine.ts'
import { type Proposal, readOrRefuse } from './Proposal.ts'

export const MAX_CRITERIA = 20
const ID = /^[a-z][\w-]{0,15}$/i

/** Replaces all acceptance criteria. */
export const proposeCriteria: Proposal = (root, args, write) => {
  const proposed = listOf(args.criteria).map(fieldsOf)
  if (proposed.length === 0) throw new Error('criteria 不能为空。先把需求收敛成至少一条可验收条件再写。')
  if (proposed.length > MAX_CRITERIA)
    throw new Error(`验收条件最多 ${MAX_CRITERIA} 条（收到 ${proposed.length} 条）。先合并同义项。`)

  const oldText = readOrRefuse(root, 'spec.md', '为避免覆盖现有正文，本次未写入。')
  const old = parseSpec(oldText, readOrRefuse(root, 'spec.json', '本次未写入。'))
  const covered = coveredCriteria(parseEvidence(readOrRefuse(root, 'evidence.jsonl', '本次未写入。')))
  // Evidence covers by id: under an old id a new criterion would count as proven.
  const isTaken = (id: string, text: string) =>
    covered.has(id) && !old.criteria.some((criterion) => criterion.id === id && criterion.text === text)
  const criteria = checkCriteria(proposed, isTaken)

  write('spec.json', serializeSpec({ confirmed: false, criteria }, new Date().toISOString()))
  const summary = firstText(args.summary).trim()
  const hasLegacyHeader = old.body !== oldText.trim()
  if (summary || !old.body || hasLegacyHeader)
    write('spec.md', `${summary || old.body || `# ${basename(root)}`}\n`)
  return [
    `已写入 spec.json：${criteria.length} 条验收条件（confirmed: false，等用户在看板上确认）。`,
    criteria.map(({ id, text }) => `${id} ${text}`).join('；'),
    '下一步：等用户确认后，再按条件做造型与选型。',
  ].join('\n')
}

function checkCriteria(
  proposed: Fields[],
  isTaken: (id: string, text: string) => boolean,
): AcceptanceCriterion[] {
  const givenIds = proposed.map(({ id }) => oneLine(id, 24))
  const used = new Set<string>()
  const numbered = new Set<string>()

  function numberFrom(position: number, text: string): string {
    for (let number = position; ; number++) {
      const id = `c${number}`
      if (isTaken(id, text) || numbered.has(id) || (number > position && givenIds.includes(id))) continue
      numbered.add(id)
      return id
    }
  }

  const criteria = proposed.map((criterion, index) => {
    const text = oneLine(criterion.text).trim()
    if (!text) throw new Error(`第 ${index + 1} 条条件没有 text。`)
    const id = givenIds[index] || numberFrom(index + 1, text)
    if (!ID.test(id))
      throw new Error(`条件 id "${id}" 不合法（字母开头，最多 16 位字母数字/下划线/短横线）。`)
    if (used.has(id)) throw new Error(`条件 id 重复："${id}"。`)
    if (isTaken(id, text))
      throw new Error(`条件 id "${id}" 已有通过的证据，但那条证据证明的是另一条条件。请换一个新的 id。`)
    used.add(id)
    return { id, text, verify: criterion.verify }
  })
  return normalizeCriteria(criteria)
}
