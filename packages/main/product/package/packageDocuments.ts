/** The texts that a package is given besides its copies. */
import { isGroundPinName, isSupplyPinName } from '@larkspan/core/circuit/boardPins.ts'
import { findBoardParts, parseDiagram, partIdOf, pinNameOf } from '@larkspan/core/circuit/diagram.ts'
import { partValue } from '@larkspan/core/circuit/partAttributes.ts'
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

const FILES_NAMED = 12

/** Of the packed files. A board core may add other images, such as one with the bootloader. */
export const isSketchImage = (file: string): boolean => /^artifacts\/.*\.ino\.(hex|bin|uf2)$/.test(file)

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

/** Which criteria were proven of other firmware or another circuit than the package holds; empty without any. */
export function describeChanged(product: Product): string {
  const changes = provenBefore(product.evidence, product)
  const ids = product.spec.criteria.flatMap(({ id }) => (changes.has(id) ? id : []))
  return ids.length > 0 ? say('ledger.changed', { ids: ids.join(say('common.listSeparator')) }) : ''
}

/** The whole ledger, with what was withdrawn. */
export function evidenceDocument(product: Product): string {
  const { spec, evidence } = product
  const { hit, total } = evidenceMeter(spec, evidence)
  const rows = evidence.map(({ at = '', stage = '', claim, invalidates, result = '', covers = [] }) => [
    at,
    stage,
    oneLine(claim),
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
    describeChanged(product),
    table(head, rows),
    unproven && say('ledger.unproven', { items: unproven }),
  )
}

interface ReadmeFacts extends PackageDigest {
  name: string
  remark: string
  /** The packed firmware. */
  image: string | undefined
  written: string[]
  notes: string[]
  /** The text of `diagram.json`. */
  circuit: string
  libraries: string[]
}

export function readmeDocument({ constraints }: Product, facts: ReadmeFacts): string {
  const { power, pins, buses } = constraints
  const { board, image, inputsHash, sourcesHash, libraries } = facts
  const notGiven = say('readme.notGiven')
  const list = (items: string[]) => items.join(say('common.listSeparator'))
  const wiring = describeWiring(facts.circuit)
  const assigned = pins.map(({ pin = '', use = '' }) => `${pin} ${use}`.trim())
  const contents = CONTENTS.flatMap(([beginning, line]) => {
    const found = facts.written.filter((file) => file.startsWith(beginning))
    const names = found.slice(0, FILES_NAMED).map((file) => `\`${file.slice(beginning.length)}\``)
    if (found.length > FILES_NAMED) names.push('…')
    return found.length > 0 ? say(line, { files: list(names) }) : []
  })
  return paragraphs(
    `# ${facts.name}`,
    facts.remark,
    say('readme.about'),
    bullets(contents),
    say('readme.firmware'),
    bullets([
      say('readme.board', { board: board || notGiven }),
      ...(board && image ? [say('readme.flash', { board, file: image })] : []),
      ...(libraries.length > 0 ? [say('readme.libraries', { libraries: list(libraries) })] : []),
    ]),
    say('readme.electrical'),
    bullets([
      say('readme.supply', { value: power.supply || notGiven }),
      say('readme.budget', { value: power.budgetMa ?? notGiven }),
      say('readme.battery', { value: power.batteryMah ?? notGiven }),
      say('readme.pins', { pins: list(wiring.pins.length > 0 ? wiring.pins : assigned) || notGiven }) +
        (pins.some(({ conflict }) => conflict) ? say('readme.conflicts') : ''),
      ...(wiring.values.length > 0 ? [say('readme.values', { values: list(wiring.values) })] : []),
      say('readme.buses', {
        buses: list(buses.map(({ kind, addr = '' }) => `${kind || 'bus'} ${addr}`)) || say('readme.noBuses'),
      }),
    ]),
    facts.notes.length > 0 ? `${say('readme.notes')}\n\n${bullets(facts.notes)}` : '',
    say('readme.made', { time: new Date().toISOString(), inputsHash, sourcesHash }),
  )
}

/** Where each of the board's signal pins leads, and the parts' values. */
function describeWiring(circuit: string): { pins: string[]; values: string[] } {
  const parsed = parseDiagram(circuit)
  if (!parsed.ok) return { pins: [], values: [] }
  const { parts, connections } = parsed.diagram
  const boards = findBoardParts(parsed.diagram).map(({ id }) => id)
  const isSignal = (end: string) =>
    boards.includes(partIdOf(end)) && !isGroundPinName(pinNameOf(end)) && !isSupplyPinName(pinNameOf(end))
  return {
    pins: connections.flatMap(({ from, to }) => [
      ...(isSignal(from) ? [`${from} → ${to}`] : []),
      ...(isSignal(to) ? [`${to} → ${from}`] : []),
    ]),
    values: parts.flatMap((part) => (partValue(part) ? `${part.id} ${partValue(part)}` : [])),
  }
}

const paragraphs = (...texts: string[]) => `${texts.filter(Boolean).join('\n\n')}\n`

const bullets = (lines: string[]) => lines.map((line) => `- ${line}`).join('\n')

function table(head: string[], rows: string[][]): string {
  const line = (cells: string[]) => `| ${cells.map((cell) => cell.replaceAll('|', '\\|')).join(' | ')} |`
  return [line(head), `${'|---'.repeat(head.length)}|`, ...rows.map(line)].join('\n')
}
