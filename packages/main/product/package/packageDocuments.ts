/** The texts that a package is given besides its copies. */
import { firstText } from '@larkspan/core/json/jsonFields.ts'
import { coveredCriteria, evidenceMeter } from '@larkspan/core/product/evidence.ts'
import { sourceUrlOf } from '@larkspan/core/product/hardware.ts'
import type { PackageDigest } from '@larkspan/core/product/hardwarePackage.ts'
import type { Product } from '@larkspan/core/product/Product.ts'
import { oneLine } from '@larkspan/core/text/oneLine.ts'

/** Each is listed when the package holds a path that begins with the first text. */
const CONTENTS: [beginning: string, line: string][] = [
  ['requirements.md', '`requirements.md` — 需求与验收条件'],
  ['bom.csv', '`bom.csv` — 器件清单（含来源链接）'],
  ['evidence.md', '`evidence.md` — 验证证据与未证明项'],
  ['firmware/', '`firmware/` — 固件源码'],
  ['wiring.svg', '`wiring.svg` — 接线图（由 diagram.json 生成，示意排版）'],
  ['wiring.svg', '`diagram.json` — 电路定义（可再导入仿真面板）'],
  ['artifacts/', '`artifacts/` — **可烧录的编译产物**（.hex/.bin）'],
  ['design/', '`design/` — 结构模型与 2D 视图'],
]

export function requirementsDocument(name: string, { spec, evidence }: Product): string {
  const covered = coveredCriteria(evidence)
  const rows = spec.criteria.map(({ id, text, verify }) => [
    id,
    text,
    verify,
    covered.has(id) ? '已覆盖' : '未覆盖',
  ])
  return paragraphs(
    `# ${name} · 需求与验收条件`,
    spec.body || '（spec.md 没有正文）',
    '## 验收条件',
    table(['id', '条件', '验证方式', '状态'], rows),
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
  return `role,part,qty,status,source_type,source_url\n${rows.join('\n')}\n`
}

/** The whole ledger, with what was withdrawn. */
export function evidenceDocument({ spec, evidence }: Product): string {
  const { hit, total } = evidenceMeter(spec, evidence)
  const rows = evidence.map(({ at = '', stage = '', claim, invalidates, result = '', covers = [] }) => [
    at,
    stage,
    oneLine(claim, 80),
    invalidates ? `作废 ${invalidates}` : result,
    covers.join(' '),
  ])
  const unproven = [...new Set(evidence.flatMap((entry) => entry.does_not_cover ?? []))].join('、')
  return paragraphs(
    '# 验证证据',
    `覆盖 ${hit}/${total} 条验收条件。`,
    table(['时间', '阶段', '结论', '结果', '覆盖'], rows),
    unproven && `**未证明**：${unproven}`,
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
  const contents = CONTENTS.filter(([beginning]) => facts.written.some((file) => file.startsWith(beginning)))
  return paragraphs(
    `# ${facts.name}`,
    facts.remark,
    '这是产品工厂生成的**产品包**，包含做出一台样机所需的东西：',
    bullets(contents.map(([, line]) => line)),
    '## 电气摘要',
    bullets([
      `供电：${power.supply || '未标注'}`,
      `功耗预算：${power.budgetMa ?? '未标注'} mA`,
      `电池：${power.batteryMah ?? '未标注'} mAh`,
      `引脚分配：${pins.length} 项${pins.some(({ conflict }) => conflict) ? '（**存在冲突，需处理**）' : ''}`,
      `总线：${buses.map(({ kind, addr = '' }) => `${kind || 'bus'} ${addr}`).join('、') || '未使用'}`,
    ]),
    facts.notes.length > 0 ? `## 生成时的提示\n\n${bullets(facts.notes)}` : '',
    `> 生成时间 ${new Date().toISOString()} · 输入哈希 ${facts.inputsHash} · 源哈希 ${facts.sourcesHash}`,
  )
}

const paragraphs = (...texts: string[]) => `${texts.filter(Boolean).join('\n\n')}\n`

const bullets = (lines: string[]) => lines.map((line) => `- ${line}`).join('\n')

function table(head: string[], rows: string[][]): string {
  const line = (cells: string[]) => `| ${cells.map((cell) => cell.replaceAll('|', '\\|')).join(' | ')} |`
  return [line(head), `${'|---'.repeat(head.length)}|`, ...rows.map(line)].join('\n')
}
