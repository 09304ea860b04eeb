/** What a product must do: the text of `spec.md` and the acceptance criteria of `spec.json`. */
import { asText } from '../json/coerce.ts'
import { fieldsOf, parseJson } from '../json/jsonFields.ts'

export interface AcceptanceCriterion {
  id: string
  text: string
  verify: 'auto' | 'manual' | 'instrument'
}

export interface ProductSpec {
  confirmed: boolean
  criteria: AcceptanceCriterion[]
  body: string
}

export const EMPTY_SPEC: ProductSpec = { confirmed: false, criteria: [], body: '' }

const FRONT_MATTER = /^---\r?\n(.*?)\r?\n---(?:\r?\n)?/s

/** Never fails. Older projects keep their criteria at the top of `spec.md`; those count when `spec.json` has none. */
export function parseSpec(md = '', json = ''): ProductSpec {
  const body = stripFrontmatter(md)
  const { confirmed, criteria } = fieldsOf(parseJson(json))
  if (Array.isArray(criteria))
    return { confirmed: confirmed === true, criteria: normalizeCriteria(criteria), body }
  return { ...(legacyHeader(md) ?? EMPTY_SPEC), body }
}

export function normalizeCriteria(list: unknown[]): AcceptanceCriterion[] {
  return list
    .map(fieldsOf)
    .map(({ id, text, verify }) => ({
      id: asText(id).trim(),
      text: asText(text).replace(/\s+/g, ' ').trim(),
      verify: verifyOf(verify),
    }))
    .filter(({ id, text }) => id && text)
}

/** Takes off an older project's criteria. Anything else between two rules is the user's own, and stays. */
export const stripFrontmatter = (md: string): string =>
  (legacyHeader(md) ? md.replace(FRONT_MATTER, '') : md).trim()

/** The one form in which `spec.json` is written. */
export function serializeSpec({ confirmed, criteria }: Omit<ProductSpec, 'body'>, updated?: string): string {
  const stored = {
    confirmed,
    updated,
    criteria: criteria.map(({ id, text, verify }) => ({ id, text, verify })),
  }
  return `${JSON.stringify(stored, null, 2)}\n`
}

const verifyOf = (value: unknown): AcceptanceCriterion['verify'] =>
  value === 'auto' || value === 'instrument' ? value : 'manual'

const unquoted = (value: string) => value.trim().replace(/^["']|["']$/g, '')

function legacyHeader(md: string): Omit<ProductSpec, 'body'> | undefined {
  const lines =
    FRONT_MATTER.exec(md)?.[1]
      ?.split('\n')
      .map((line) => line.trimEnd()) ?? []
  const items: Record<string, string>[] = []
  let open: Record<string, string> | undefined
  for (const line of lines) {
    const id = /^\s*-\s+id:(.+)/.exec(line)?.[1]
    const [, key, value = ''] = /^\s+(text|verify):(.*)/.exec(line) ?? []
    if (id) items.push((open = { id: unquoted(id) }))
    else if (open && key) open[key] = unquoted(value)
    else if (/^\S/.test(line)) open = undefined
  }
  const criteria = items
    .map(({ id = '', text = '', verify }) => ({ id, text: text.trim(), verify: verifyOf(verify) }))
    .filter(({ id, text }) => id && text)
  const confirmations = lines.flatMap((line) => /^\s*confirmed:\s*(.*)/.exec(line)?.[1] ?? [])
  if (criteria.length === 0 && confirmations.length === 0) return undefined
  return { confirmed: confirmations.includes('true'), criteria }
}
