/** The report of a research sub-agent: the tool through which it comes, its check, and its form as text. */
import { isRecord } from '@larkspan/core/json/isRecord.ts'
import { type Fields, firstText } from '@larkspan/core/json/jsonFields.ts'
import type { ToolDef } from '@larkspan/core/types/chat.ts'

const CONFIDENCE_LABEL = { high: '高', medium: '中', low: '低' }
const CONFIDENCES = ['high', 'medium', 'low'] as const

export interface StructuredReport {
  summary: string
  findings: { conclusion: string; evidence: string; file?: string }[]
  files: string[]
  openQuestions: string[]
  confidence: (typeof CONFIDENCES)[number]
  confidenceReason?: string
}

const text = (description: string) => ({ type: 'string', description })
const texts = (description: string) => ({ type: 'array', items: { type: 'string' }, description })

export const REPORT_FIELDS = {
  summary: text('2-4 sentences that directly answer the task.'),
  findings: {
    type: 'array',
    description: 'Evidence-backed findings only; no lists of unrelated files.',
    items: {
      type: 'object',
      properties: {
        conclusion: text('One concrete conclusion.'),
        file: text('Optional workspace-relative path with forward slashes, ideally with a line number.'),
        evidence: text('A short quote of code or output, or a one-line explanation.'),
      },
      required: ['conclusion', 'evidence'],
    },
  },
  files: texts('The relevant workspace-relative paths, each once.'),
  openQuestions: texts('Unresolved points; an empty array if there are none.'),
  confidence: { ...text('Overall confidence: high, medium or low.'), enum: CONFIDENCES },
  confidenceReason: text('One sentence that explains the confidence.'),
}

export const SUBAGENT_STRUCTURED_OUTPUT_DEF: ToolDef = {
  name: 'structured_output',
  description:
    'Submit your final report as structured data. Call it exactly once, when the research is complete: it is the only accepted final answer. Call no read tool afterwards.',
  parameters: {
    type: 'object',
    properties: REPORT_FIELDS,
    required: ['summary', 'findings', 'files', 'openQuestions', 'confidence'],
  },
}

/** Names every error at once, since each correction costs the sub-agent one of its few turns. */
export function validateStructuredReport(
  input: Fields,
): { ok: true; value: StructuredReport } | { ok: false; errors: string[] } {
  const errors: string[] = []
  function refuse<T>(error: string, standIn: T): T {
    errors.push(error)
    return standIn
  }
  function readText(value: unknown, maxChars: number, error: string): string {
    const trimmed = firstText(value).trim()
    return trimmed && trimmed.length <= maxChars ? trimmed : refuse(error, '')
  }
  const readOptional = (value: unknown, maxChars: number, name: string) =>
    value === undefined ? undefined : readText(value, maxChars, `${name} 必须是最多 ${maxChars} 字符的字符串`)
  function readList<T>(
    name: string,
    maxItems: number,
    readItem: (item: unknown, at: string) => T | T[],
  ): T[] {
    const items = input[name]
    if (!Array.isArray(items)) return refuse(`${name} 必须是数组`, [])
    if (items.length > maxItems) return refuse(`${name} 最多 ${maxItems} 条`, [])
    return items.flatMap((item, index) => readItem(item, `${name}[${index}]`))
  }
  const readTexts = (name: string, maxItems: number, maxChars: number) =>
    readList(name, maxItems, (item, at) =>
      readText(item, maxChars, `${at} 必须是 1-${maxChars} 字符的字符串`),
    )

  const value: StructuredReport = {
    summary: readText(input.summary, 4000, 'summary 必须是 1-4000 字符的非空字符串'),
    findings: readList('findings', 50, (item, at) => {
      if (!isRecord(item)) return refuse<never[]>(`${at} 必须是对象`, [])
      return {
        conclusion: readText(item.conclusion, 1000, `${at}.conclusion 必须是 1-1000 字符`),
        evidence: readText(item.evidence, 2000, `${at}.evidence 必须是 1-2000 字符`),
        file: readOptional(item.file, 500, `${at}.file`),
      }
    }),
    files: readTexts('files', 100, 500),
    openQuestions: readTexts('openQuestions', 20, 1000),
    confidence:
      CONFIDENCES.find((known) => known === input.confidence) ??
      refuse('confidence 必须是 high / medium / low', 'low'),
    confidenceReason: readOptional(input.confidenceReason, 1000, 'confidenceReason'),
  }
  return errors.length === 0 ? { ok: true, value } : { ok: false, errors }
}

export function renderStructuredReport(report: StructuredReport): string {
  const dashed = (...parts: (string | undefined)[]) => parts.filter(Boolean).join(' — ')
  const sections = {
    结论摘要: [report.summary],
    发现: report.findings.map(({ conclusion, file, evidence }, index) =>
      dashed(`${index + 1}. **${conclusion}**`, file && `\`${file}\``, evidence),
    ),
    涉及文件: report.files.map((path) => `- ${path}`),
    未决问题: report.openQuestions.map((question) => `- ${question}`),
    置信度: [dashed(CONFIDENCE_LABEL[report.confidence], report.confidenceReason)],
  }
  return Object.entries(sections)
    .map(([heading, lines]) => `## ${heading}\n${lines.join('\n') || '无'}`)
    .join('\n\n')
}
