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
import { say } from '../../base/say.ts'
import { joinNames, type Proposal, readOrRefuse } from './Proposal.ts'

const ID = /^[a-z][\w-]{0,15}$/i

/** Replaces all acceptance criteria. */
export const proposeCriteria: Proposal = (root, args, write) => {
  const proposed = listOf(args.criteria).map(fieldsOf)
  if (proposed.length === 0) throw new Error(say('criteria.none'))

  const oldText = readOrRefuse(root, 'spec.md', 'criteria.textKept')
  const old = parseSpec(oldText, readOrRefuse(root, 'spec.json', 'proposal.nothingWritten'))
  const covered = coveredCriteria(
    parseEvidence(readOrRefuse(root, 'evidence.jsonl', 'proposal.nothingWritten')),
  )
  // Evidence covers by id: under an old id a new criterion would count as proven.
  const isTaken = (id: string, text: string) =>
    covered.has(id) && !old.criteria.some((criterion) => criterion.id === id && criterion.text === text)
  const criteria = checkCriteria(proposed, isTaken)

  write('spec.json', serializeSpec({ confirmed: false, criteria }, new Date().toISOString()))
  const summary = firstText(args.summary).trim()
  const hasLegacyHeader = old.body !== oldText.trim()
  if (summary || !old.body || hasLegacyHeader)
    write('spec.md', `${summary || old.body || `# ${basename(root)}`}\n`)
  const list = criteria.map(({ id, text }) => `${id} ${text}`).join(say('common.clauseSeparator'))
  return say('criteria.written', { count: criteria.length, list })
}

function checkCriteria(
  proposed: Fields[],
  isTaken: (id: string, text: string) => boolean,
): AcceptanceCriterion[] {
  const givenIds = proposed.map(({ id }) => oneLine(id, 24))
  const used = new Set<string>()
  const taken: string[] = []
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
    if (!text) throw new Error(say('criteria.noText', { number: index + 1 }))
    const id = givenIds[index] || numberFrom(index + 1, text)
    if (!ID.test(id)) throw new Error(say('criteria.badId', { id }))
    if (used.has(id)) throw new Error(say('criteria.twice', { id }))
    if (isTaken(id, text)) taken.push(id)
    used.add(id)
    return { id, text, verify: criterion.verify }
  })
  if (taken.length > 0) throw new Error(say('criteria.taken', { ids: joinNames(taken) }))
  return normalizeCriteria(criteria)
}
