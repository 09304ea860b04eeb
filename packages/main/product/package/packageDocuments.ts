/** The texts that a package is given besides its copies. */
import type { MainTextKey } from '@larkspan/core/i18n/mainTexts.ts'
import { firstText } from '@larkspan/core/json/jsonFields.ts'
import { coveredCriteria, evidenceMeter, provenBefore } from '@larkspan/core/product/evidence.ts'
import { sourceUrlOf } from '@larkspan/core/product/hardware.ts'
import type { PackageDigest } from '@larkspan/core/product/hardwarePackage.ts'
import type { Product } from '@larkspan/core/product/Product.ts'
import { oneLine } from '@larkspan/core/text/oneLine.ts'
import { say } from '../../base/say.ts'

/** Without it Excel takes a file for the system's own encoding. */
const BYTE_ORDER_MARK = '\ufeff'

/** Each is listed when the package holds a path that begins with the first text. */
const CONTENTS: [beginning: string, line: MainTextKey][] = [
  ['requirements.md', 'package.requirements'],
  ['bom.csv', 'package.bom'],
  ['evidence.md', 'package.evidence'],
  ['firmware/', 'package.firmware'],
  ['wiring.svg', 'package.wiring'],
  ['wiring.svg', 'package.diagram'],
  ['artifacts/', 'package.artifacts'],
  ['design/', 'package.design'],
]

export function requirementsDocument(name: string, product: Product): string {
  const { spec, evidence } = product
  const covered = coveredCriteria(evidence)
  const changes = provenBefore(evidence, product)
  const stateOf = (id: string) => {
    const changed = changes.get(id)
    return changed ? (`${changed}Changed` as const) : covered.has(id) ? 'covered' : 'open'
  }
  const rows = spec.criteria.map(({ id, text, verify }) => [
    id,
    text,
    verify,
    say(`requirements.${stateOf(id)}`),
  ])
  return paragraphs(
    say('requirements.title', { name }),
    spec.body || say('requirements.noBody'),
    say('requirements.criteria'),
    table(['id', say('requirements.criterion'), say('requirements.verify'), say('requirements.state')], rows),
  )
}

export function bomDocument({ bom }: Product): string {
  const csvCell = (text: string) => (/[",\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text)
  const rows = bom.map((item) => {
    const { role = '', part, qty, status = 'pending', source } = item
    return [role, part, String(qty), status, firstText(source?.type), sourceUrlOf(item)]
      .map(csvCell)
      .join(',')
  })
  return `${BYTE_ORDER_MARK}role,part,qty,status,source_type,source_url\n${rows.join('\n')}\n`
}

/** The whole ledger, with what was withdrawn. */
export function evidenceDocument({ spec, evidence }: Product): string {
  const { hit, total } = evidenceMeter(spec, evidence)
  const rows = evidence.map(({ at = '', stage = '', claim, invalidates, result = '', covers = [] }) => [
    at,
    stage,
    oneLine(claim, 80),
    invalidates ? say('ledger.voids', { id: invalidates }) : result,
    covers.join(' '),
  ])
  const unproven = [...new Set(evidence.flatMap((entry) => entry.does_not_cover ?? []))].join(
    say('common.listSeparator'),
  )
  const head = (['time', 'stage', 'claim', 'result', 'covers'] as const).map((name) => say(`ledger.${name}`))
  return paragraphs(
    say('ledger.title'),
    say('ledger.coverage', { hit, total }),
    table(head, rows),
    unproven && say('ledger.unproven', { items: unproven }),
  )
}

interface ReadmeFacts extends PackageDigest {
  name: string
  remark: string
  written: string[]
  notes: string[]
}

export function readmeDocument({ constraints }: Product, facts: ReadmeFacts): string {
  const { power, pins, buses } = constraints
  const { inputsHash, sourcesHash } = facts
  const notGiven = say('readme.notGiven')
  const named = buses
    .map(({ kind, addr = '' }) => `${kind || 'bus'} ${addr}`)
    .join(say('common.listSeparator'))
  const contents = CONTENTS.filter(([beginning]) => facts.written.some((file) => file.startsWith(beginning)))
  return paragraphs(
    `# ${facts.name}`,
    facts.remark,
    say('readme.about'),
    bullets(contents.map(([, line]) => say(line))),
    say('readme.electrical'),
    bullets([
      say('readme.supply', { value: power.supply || notGiven }),
      say('readme.budget', { value: power.budgetMa ?? notGiven }),
      say('readme.battery', { value: power.batteryMah ?? notGiven }),
      say('readme.pins', { n: pins.length }) +
        (pins.some(({ conflict }) => conflict) ? say('readme.conflicts') : ''),
      say('readme.buses', { buses: named || say('readme.noBuses') }),
    ]),
    facts.notes.length > 0 ? `${say('readme.notes')}\n\n${bullets(facts.notes)}` : '',
    say('readme.made', { time: new Date().toISOString(), inputsHash, sourcesHash }),
  )
}

const paragraphs = (...texts: string[]) => `${texts.filter(Boolean).join('\n\n')}\n`

const bullets = (lines: string[]) => lines.map((line) => `- ${line}`).join('\n')

function table(head: string[], rows: string[][]): string {
  const line = (cells: string[]) => `| ${cells.map((cell) => cell.replaceAll('|', '\\|')).join(' | ')} |`
  return [line(head), `${'|---'.repeat(head.length)}|`, ...rows.map(line)].join('\n')
}
