/** The report of a research sub-agent: the tool through which it comes, its check, and its form as text. */
import type { AgentTextKey } from '@larkspan/core/i18n/agentTexts.ts'
import { agentText } from '@larkspan/core/i18n/agentTexts.ts'
import { isRecord } from '@larkspan/core/json/isRecord.ts'
import { type Fields, firstText } from '@larkspan/core/json/jsonFields.ts'
import type { ToolDef } from '@larkspan/core/types/chat.ts'

const CONFIDENCES = ['high', 'medium', 'low'] as const

const REPORT_SECTIONS = ['summary', 'findings', 'files', 'openQuestions', 'confidence'] as const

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
  function refuse<T>(standIn: T, fault: AgentTextKey, field = '', max = 0): T {
    errors.push(agentText(fault, { field, max }))
    return standIn
  }
  function readText(value: unknown, field: string, max: number, fault: AgentTextKey): string {
    const trimmed = firstText(value).trim()
    return trimmed && trimmed.length <= max ? trimmed : refuse('', fault, field, max)
  }
  const readOptional = (value: unknown, field: string, max: number) =>
    value === undefined ? undefined : readText(value, field, max, 'report.longText')
  function readList<T>(
    name: string,
    maxItems: number,
    readItem: (item: unknown, at: string) => T | T[],
  ): T[] {
    const items = input[name]
    if (!Array.isArray(items)) return refuse([], 'report.notList', name)
    if (items.length > maxItems) return refuse([], 'report.longList', name, maxItems)
    return items.flatMap((item, index) => readItem(item, `${name}[${index}]`))
  }
  const readTexts = (name: string, maxItems: number, maxChars: number) =>
    readList(name, maxItems, (item, at) => readText(item, at, maxChars, 'report.badText'))

  const value: StructuredReport = {
    summary: readText(input.summary, 'summary', 4000, 'report.noText'),
    findings: readList('findings', 50, (item, at) => {
      if (!isRecord(item)) return refuse<never[]>([], 'report.notObject', at)
      return {
        conclusion: readText(item.conclusion, `${at}.conclusion`, 1000, 'report.badPart'),
        evidence: readText(item.evidence, `${at}.evidence`, 2000, 'report.badPart'),
        file: readOptional(item.file, `${at}.file`, 500),
      }
    }),
    files: readTexts('files', 100, 500),
    openQuestions: readTexts('openQuestions', 20, 1000),
    confidence:
      CONFIDENCES.find((known) => known === input.confidence) ?? refuse('low', 'report.badConfidence'),
    confidenceReason: readOptional(input.confidenceReason, 'confidenceReason', 1000),
  }
  return errors.length === 0 ? { ok: true, value } : { ok: false, errors }
}

export function renderStructuredReport(report: StructuredReport): string {
  const dashed = (...parts: (string | undefined)[]) => parts.filter(Boolean).join(' — ')
  const sections: Record<(typeof REPORT_SECTIONS)[number], string[]> = {
    summary: [report.summary],
    findings: report.findings.map(({ conclusion, file, evidence }, index) =>
      dashed(`${index + 1}. **${conclusion}**`, file && `\`${file}\``, evidence),
    ),
    files: report.files.map((path) => `- ${path}`),
    openQuestions: report.openQuestions.map((question) => `- ${question}`),
    confidence: [dashed(agentText(`report.confidence.${report.confidence}`), report.confidenceReason)],
  }
  return REPORT_SECTIONS.map(
    (name) => `## ${agentText(`report.${name}`)}\n${sections[name].join('\n') || agentText('report.none')}`,
  ).join('\n\n')
}
