/** Rules that allow, ask about or deny tool calls, for a host without dialogs. The desktop does not use them. */
import { isRecord } from '@larkspan/core/json/isRecord.ts'
import { listOf } from '@larkspan/core/json/jsonFields.ts'

/** From the most restrictive, which wins. */
const EFFECTS = ['deny', 'ask', 'allow'] as const

export interface PermissionRule {
  id: string
  /** A tool's name. */
  action: string
  /** A pattern with `*`, such as `git push *`; any resource when absent. */
  resource?: string
  effect: (typeof EFFECTS)[number]
  source?: 'cli' | 'session' | 'builtin'
  /** A `once` rule is used up when it is chosen. */
  lifetime?: 'once' | 'always' | 'reject'
}

type NewRule = Omit<PermissionRule, 'id'> & { id?: string }

export class PermissionRuleSet {
  #rules: PermissionRule[] = []

  add(rule: NewRule): void {
    this.#rules.push({ ...rule, id: rule.id ?? `${rule.action}:${rule.resource ?? '*'}` })
  }

  remove(id: string): void {
    this.#rules = this.#rules.filter((rule) => rule.id !== id)
  }

  list(): PermissionRule[] {
    return structuredClone(this.#rules)
  }

  toJSON(): PermissionRule[] {
    return this.list()
  }

  /** Replaces all rules; entries that are no rules are skipped. */
  fromJSON(data: unknown): void {
    this.#rules = []
    for (const rule of listOf(data).filter(isRule)) this.add(rule)
  }

  /** The most restrictive rule that matches; an empty record when none does. */
  evaluate(request: { action: string; resource?: string }): {
    rule?: PermissionRule
    effect?: PermissionRule['effect']
  } {
    const [chosen] = this.#rules
      .filter(
        ({ action, resource = '*' }) =>
          action === request.action && matchWildcard(resource, request.resource ?? ''),
      )
      .sort((a, b) => EFFECTS.indexOf(a.effect) - EFFECTS.indexOf(b.effect) || a.id.localeCompare(b.id))
    if (!chosen) return {}
    this.#rules = this.#rules.filter(({ id, lifetime }) => id !== chosen.id || lifetime !== 'once')
    return { rule: { ...chosen }, effect: chosen.effect }
  }
}

/** A star stands for any run of characters, the empty one too. Letter case counts. */
export function matchWildcard(pattern: string, value: string): boolean {
  const [first = '', ...middle] = pattern.split('*')
  const last = middle.pop()
  if (last === undefined) return pattern === value
  if (!value.startsWith(first)) return false
  let position = first.length
  for (const part of middle) {
    const found = value.indexOf(part, position)
    if (found < 0) return false
    position = found + part.length
  }
  return value.slice(position).endsWith(last)
}

function isRule(entry: unknown): entry is NewRule {
  return (
    isRecord(entry) && typeof entry.action === 'string' && EFFECTS.some((effect) => effect === entry.effect)
  )
}
